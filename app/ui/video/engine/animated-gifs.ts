/*
 * Fetches a GIF, decodes it and paints its frames one after another on a single canvas, which is
 * told anew after each. `download` brings the whole file, `framesOf` decodes and times it, and the
 * feed draws a frame before asking for the next, since the generator closes each one when it is
 * resumed.
 */
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { wait } from '../../../shared/waiting.ts';
import { FrameFeeds } from './frame-feeds.ts';
import { showFrame } from './live-frames.ts';

const type = 'image/gif';
const LARGEST_FILE = 32 * 1024 * 1024;
const LARGEST_FRAME = 3840 * 2160;
const [SHORTEST_MS, USUAL_MS] = [33, 100];
const NOT_LOADED = 'GIF could not load for grading; original image retained';

/** GIFs, played frame by frame: a canvas takes only the first of an image. One that breaks later stays on its last. */
export const animatedGifs = new FrameFeeds(async (url, tell, stop) => {
  const canvas = document.createElement('canvas');
  let hasShown = false;
  try {
    for await (const frame of framesOf(url, stop)) {
      showFrame(canvas, frame, { width: frame.displayWidth, height: frame.displayHeight });
      hasShown = true;
      tell(canvas, '');
    }
  } catch (problem) {
    // A `Refusal` carries words meant to be shown; any other failure gets the general message.
    if (!hasShown) tell(undefined, problem instanceof Refusal ? problem.message : NOT_LOADED);
  }
});

/** Each at its time. */
async function* framesOf(url: string, stop: AbortSignal): AsyncGenerator<VideoFrame> {
  refuseUnless(
    'ImageDecoder' in window && (await ImageDecoder.isTypeSupported(type)),
    'Animated GIF grading is unavailable in this browser; original image retained',
  );
  const decoder = new ImageDecoder({ type, data: await download(url, stop) });
  try {
    await Promise.all([decoder.tracks.ready, decoder.completed]);
    const { frameCount = 0, repetitionCount = Number.POSITIVE_INFINITY } = decoder.tracks.selectedTrack ?? {};
    refuseUnless(frameCount > 0, 'GIF has no frames');
    // Repetitions come on top of the first playing: 10 frames with a count of 2 make 30. An
    // endless GIF gives infinity, and a single frame is shown once.
    const total = frameCount === 1 ? 1 : frameCount * (repetitionCount + 1);
    for (let shown = 0; shown < total && !stop.aborted; shown += 1) {
      const began = performance.now();
      const { image } = await decoder.decode({ frameIndex: shown % frameCount });
      // Durations are in microseconds: 20000 becomes 20 ms and is raised to 33, while a missing or
      // zero one counts as 100.
      const lasts = Math.max(SHORTEST_MS, image.duration ? image.duration / 1000 : USUAL_MS);
      try {
        const pixels = image.displayWidth * image.displayHeight;
        refuseUnless(pixels <= LARGEST_FRAME, 'GIF frame is too large for live grading');
        yield image;
      } finally {
        image.close();
      }
      // The time spent decoding and drawing is taken off: 100 ms less 30 leaves 70.
      await wait(lasts - (performance.now() - began));
    }
  } finally {
    decoder.close();
  }
}

async function download(url: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const { ok, body } = await fetch(url, { signal });
  refuseUnless(ok && body !== null, NOT_LOADED);
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  const collect = (chunk: Uint8Array<ArrayBuffer>): void => {
    size += chunk.length;
    refuseUnless(size <= LARGEST_FILE, 'GIF exceeds 32 MB grading limit; original image retained');
    chunks.push(chunk);
  };
  // A refusal in `collect` fails the pipe, which cancels the rest of the download.
  await body.pipeTo(new WritableStream({ write: collect }));
  return new Blob(chunks).arrayBuffer();
}
