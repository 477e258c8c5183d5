/*
 * Joins short quanta of sound into longer blocks, interleaved for each track, and hands them to a
 * callback. Commands switch the gathering on and off; while it is on, each quantum is copied
 * behind the frames already held. A block leaves when it is full, or earlier when a pause or stop
 * comes. The tracks share one frame count, so their buffers in a block cover the same frames.
 */
import type { MultitrackBlock } from '../../../shared/multitrack.ts';
import { LONGEST_BLOCK } from '../../../shared/take-peaks.ts';

/** `widths`: the channels of each track, in the order of the inputs. */
export type CaptureOptions = { readonly widths: readonly number[] };

/** Times are seconds on the context's clock. */
export type CaptureCommand = 'record' | 'pause' | 'stop' | { readonly type: 'record-at'; readonly time: number };

export type CaptureReport =
  | { readonly type: 'started'; readonly time: number }
  | ({ readonly type: 'block' } & MultitrackBlock)
  | { readonly type: 'paused' | 'stopped' };

/** Gathers the quanta of all tracks into numbered blocks. It allocates only when one leaves. */
export class BlockCutter {
  isStopped = false;
  readonly #sampleRate: number;
  readonly #tracks: readonly { readonly width: number; readonly samples: Float32Array<ArrayBuffer> }[];
  readonly #report: (report: CaptureReport) => void;
  #isActive = false;
  #isAnnounced = false;
  #startFrame = 0;
  #frames = 0;
  #sequence = 0;

  constructor(sampleRate: number, { widths }: CaptureOptions, report: (report: CaptureReport) => void) {
    this.#sampleRate = sampleRate;
    this.#tracks = widths.map((width) => ({ width, samples: new Float32Array(LONGEST_BLOCK * width) }));
    this.#report = report;
  }

  obey(command: CaptureCommand): void {
    if (command === 'pause' || command === 'stop') {
      // What is held goes first, so the last block is reported before the pause or stop. With no
      // frames held, only the latter is reported.
      this.#send();
      this.#isActive = false;
      this.isStopped ||= command === 'stop';
      this.#report({ type: command === 'stop' ? 'stopped' : 'paused' });
    } else {
      this.#startFrame = command === 'record' ? 0 : Math.round(command.time * this.#sampleRate);
      // Once stopped, a later record leaves this false, and `capture` ignores its input.
      this.#isActive = !this.isStopped;
      this.#isAnnounced = false;
    }
  }

  /** One quantum of so many frames, which begins at that frame of the context. */
  capture(inputs: readonly (readonly Float32Array[])[], length: number, firstFrame: number): void {
    // With a start at frame 300, the quantum at 128 gives 172 and is passed over; the one at 256
    // gives 44, and its last 84 frames are kept.
    let from = Math.max(0, this.#startFrame - firstFrame);
    if (!this.#isActive || from >= length) return;
    if (!this.#isAnnounced) this.#report({ type: 'started', time: (firstFrame + from) / this.#sampleRate });
    this.#isAnnounced = true;
    this.#startFrame = 0;
    while (from < length) {
      // A quantum may end one block and begin the next: with 4052 of 4096 frames held, 44 go into
      // the old block and 84 into the new.
      const count = Math.min(length - from, LONGEST_BLOCK - this.#frames);
      this.#store(inputs, from, count);
      from += count;
      this.#frames += count;
      if (this.#frames === LONGEST_BLOCK) this.#send();
    }
  }

  #store(inputs: readonly (readonly Float32Array[])[], from: number, count: number): void {
    let place = 0;
    for (const { width, samples } of this.#tracks) {
      const input = inputs[place++];
      for (let channel = 0; channel < width; channel++) {
        const source = input?.[channel] ?? input?.[0];
        for (let at = 0, to = this.#frames * width + channel; at < count; at++, to += width) {
          const sample = source?.[from + at] ?? 0;
          samples[to] = Number.isFinite(sample) ? sample : 0;
        }
      }
    }
  }

  #send(): void {
    const frames = this.#frames;
    if (frames === 0) return;
    // `slice` copies, so the working arrays can be filled again without changing a block that has
    // left.
    const buffers = this.#tracks.map(({ width, samples }) => samples.slice(0, frames * width).buffer);
    this.#frames = 0;
    this.#report({ type: 'block', frames, sequence: this.#sequence++, buffers });
  }
}
