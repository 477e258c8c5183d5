import type { MultitrackBlock } from '../../../shared/multitrack.ts';

/** A page that stood still gets all its blocks at once, and the disk is not to blame for that. */
const LONGEST_WAIT_SECONDS = 5;
const MOST_WAITING_BYTES = 256 * 2 ** 20;

/** The blocks of one take on their way to the disk: in order, one at a time. */
export class BlockQueue {
  /** Settles when all that was added so far is written. */
  drained: Promise<void> = Promise.resolve();
  readonly #sampleRate: number;
  readonly #write: (block: MultitrackBlock) => Promise<void>;
  #frames = 0;
  #bytes = 0;

  /** `write` must not fail. */
  constructor(sampleRate: number, write: (block: MultitrackBlock) => Promise<void>) {
    this.#sampleRate = sampleRate;
    this.#write = write;
  }

  /** Whether there was room for it. */
  add(block: MultitrackBlock): boolean {
    const bytes = block.buffers.reduce((sum, { byteLength }) => sum + byteLength, 0);
    if (this.#frames + block.frames > LONGEST_WAIT_SECONDS * this.#sampleRate) return false;
    if (this.#bytes + bytes > MOST_WAITING_BYTES) return false;
    this.#frames += block.frames;
    this.#bytes += bytes;
    this.drained = this.drained.then(async () => {
      await this.#write(block);
      this.#frames -= block.frames;
      this.#bytes -= bytes;
    });
    return true;
  }
}
