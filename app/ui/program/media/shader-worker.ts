import { type ShaderFrame, ShaderRenderer } from './shader-renderer.ts';

/** All frames in one picture, below one another; none where the computer can't draw any. */
export type ShaderReply = { readonly picture: ImageBitmap | null; readonly took: number };

let renderer: ShaderRenderer | undefined;

self.onmessage = ({ data }: MessageEvent<readonly ShaderFrame[]>) => {
  const began = performance.now();
  if (!renderer || renderer.isLost) renderer = ShaderRenderer.open();
  renderer?.draw(data);
  const picture = renderer?.canvas.transferToImageBitmap() ?? null;
  const reply: ShaderReply = { picture, took: performance.now() - began };
  self.postMessage(reply, { transfer: picture ? [picture] : [] });
};
