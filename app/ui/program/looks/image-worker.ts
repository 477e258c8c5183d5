import type { Size } from '../model/layer-media.ts';
import { isPlainDrawing } from './drawing.ts';

export type ImageOrder = { readonly address: string; readonly largest: Size };
/**
 * A drawing has no pixels of its own: only the page can paint it. `refused` is one that would hold the page up; nothing
 * stands for what can't be had. The worker answers in its own order.
 */
export type ImageReply = { readonly address: string; readonly image: ImageBitmap | Blob | 'refused' | null };

async function read({ address, largest }: ImageOrder): Promise<ImageBitmap | Blob | 'refused'> {
  const reply = await fetch(address);
  if (!reply.ok) throw new Error(`The image’s site answers ${reply.status}`);
  const file = await reply.blob();
  if (!file.type.startsWith('image/svg')) return decode(file, largest);
  return isPlainDrawing(await file.text()) ? file : 'refused';
}

/** No more of it than fills a picture of that size, whichever way it is cut to fit. */
async function decode(file: Blob, largest: Size): Promise<ImageBitmap> {
  const whole = await createImageBitmap(file);
  const scale = Math.max(largest.width / whole.width, largest.height / whole.height);
  if (scale >= 1) return whole;
  const [resizeWidth, resizeHeight] = [Math.ceil(whole.width * scale), Math.ceil(whole.height * scale)];
  const fitted = await createImageBitmap(whole, { resizeWidth, resizeHeight, resizeQuality: 'medium' });
  whole.close();
  return fitted;
}

self.onmessage = async ({ data }: MessageEvent<ImageOrder>) => {
  const image = await read(data).catch(() => null);
  self.postMessage({ address: data.address, image } satisfies ImageReply, {
    transfer: image instanceof ImageBitmap ? [image] : [],
  });
};
