import { type ShaderFrame, ShaderRenderer } from './shader-renderer.ts';

/** All frames in one picture, below one another; none where the computer can't draw any. */
export type ShaderReply = { readonly picture: ImageBitmap | null; readonly took: number };

/** Milliseconds between two patterns that are prepared: each may hold up a frame. */
const REST_MS = 1000;

let renderer: ShaderRenderer | undefined;
let preparesNext = false;

self.onmessage = ({ data }: MessageEvent<readonly ShaderFrame[]>) => {
  if (!renderer || renderer.isLost) renderer = ShaderRenderer.open();
  const drawing = data.every((frame) => renderer?.prepare(frame)) ? renderer : undefined;
  // What is done once doesn't tell how long a frame takes.
  const began = performance.now();
  drawing?.draw(data);
  const picture = drawing?.canvas.transferToImageBitmap() ?? null;
  const reply: ShaderReply = { picture, took: performance.now() - began };
  self.postMessage(reply, { transfer: picture ? [picture] : [] });
  if (!preparesNext && data[0]) setTimeout(prepareNext, REST_MS, data[0]);
  preparesNext = true;
};

/** Beside the picture, one by one: the first change to another pattern doesn't wait until that is built. */
function prepareNext({ params }: ShaderFrame): void {
  preparesNext = false;
  const style = renderer?.unprepared;
  if (style !== undefined) renderer?.prepare({ style, params });
}
