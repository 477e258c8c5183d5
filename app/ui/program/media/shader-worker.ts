import { type ShaderFrame, ShaderRenderer } from './shader-renderer.ts';

/** What the window asks for, and what it gets: no picture where the computer can't draw any. */
export type ShaderRequest = ShaderFrame & { readonly id: number };
export type ShaderReply = { readonly id: number; readonly picture: ImageBitmap | null; readonly took: number };

let renderer: ShaderRenderer | undefined;

self.onmessage = ({ data }: MessageEvent<ShaderRequest>) => {
  const began = performance.now();
  if (!renderer || renderer.isLost) renderer = ShaderRenderer.open();
  renderer?.draw(data);
  const picture = renderer?.canvas.transferToImageBitmap() ?? null;
  const reply: ShaderReply = { id: data.id, picture, took: performance.now() - began };
  self.postMessage(reply, { transfer: picture ? [picture] : [] });
};
