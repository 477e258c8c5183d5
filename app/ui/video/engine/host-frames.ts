import { wait } from '../../../shared/waiting.ts';

/** The host makes 15 pictures a second. */
const PULL_MS = 67;

export const decodeFrame = (bytes: Uint8Array, type: 'image/jpeg' | 'image/png'): Promise<ImageBitmap> =>
  createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }));

/** Pulls at the host's pace until stopped, never two at once. A pull that has failed tells how long to wait. */
export async function keepPulling(stop: AbortSignal, pull: () => Promise<number | undefined>): Promise<void> {
  while (!stop.aborted) {
    const began = performance.now();
    const pause = (await pull()) ?? PULL_MS - (performance.now() - began);
    await wait(pause);
  }
}
