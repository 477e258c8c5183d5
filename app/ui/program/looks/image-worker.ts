import type { Size } from '../model/layer-media.ts';

export type ImageOrder = { readonly address: string; readonly largest: Size };
/** Nothing for what only the page can read. The worker answers in its own order. */
export type ImageReply = { readonly address: string; readonly image: ImageBitmap | null };

/** No more of it than fills a picture of that size, whichever way it is cut to fit. */
async function decode({ address, largest }: ImageOrder): Promise<ImageBitmap> {
  const reply = await fetch(address);
  if (!reply.ok) throw new Error(`The image’s site answers ${reply.status}`);
  const whole = await createImageBitmap(await reply.blob());
  const scale = Math.max(largest.width / whole.width, largest.height / whole.height);
  if (scale >= 1) return whole;
  const [resizeWidth, resizeHeight] = [Math.ceil(whole.width * scale), Math.ceil(whole.height * scale)];
  const fitted = await createImageBitmap(whole, { resizeWidth, resizeHeight, resizeQuality: 'medium' });
  whole.close();
  return fitted;
}

self.onmessage = async ({ data }: MessageEvent<ImageOrder>) => {
  const image = await decode(data).catch(() => null);
  self.postMessage({ address: data.address, image } satisfies ImageReply, { transfer: image ? [image] : [] });
};
