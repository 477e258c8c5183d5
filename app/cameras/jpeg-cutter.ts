import { refuseUnless } from '../shared/refusal.ts';

const START = Buffer.from([0xff, 0xd8]);
const END = Buffer.from([0xff, 0xd9]);
const LARGEST = 4 * 1024 * 1024;

/** Finds the pictures in a stream of JPEG files. */
export class JpegCutter {
  #held: Buffer = Buffer.alloc(0);

  /** Those that the chunk has made whole. */
  cut(chunk: Buffer): readonly Buffer[] {
    refuseUnless(this.#held.length + chunk.length <= LARGEST, 'Camera video frame exceeded the supported size.');
    let held = Buffer.concat([this.#held, chunk]);
    const frames: Buffer[] = [];
    for (let end = held.indexOf(END); end >= 0; end = held.indexOf(END)) {
      const start = held.indexOf(START);
      if (start >= 0 && start < end) frames.push(held.subarray(start, end + END.length));
      held = held.subarray(end + END.length);
    }
    this.#held = held;
    return frames;
  }
}
