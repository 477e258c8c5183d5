import type { MultitrackBlock } from '../../../shared/multitrack.ts';

/** A page that stood still gets all its blocks at once, and the disk is not to blame for that. */
const LONGEST_WAIT_SECONDS = 15;
const MOST_WAITING_BYTES = 256 * 2 ** 20;
/** A busy page hears each answer late. If every block waited for the one before it, the take would fall behind. */
const MOST_UNDER_WAY = 8;

/** A block comes every tenth of a second. If none has come for so long, the page stands still. */
const STILL_MS = 500;
/** If it did so for a third of the longest wait, the disk is not to blame. */
const BUSY_MS = (LONGEST_WAIT_SECONDS * 1000) / 3;

/** The blocks of one take on their way to the disk, in order. */
export class BlockQueue {
  readonly #sampleRate: number;
  readonly #write: (block: MultitrackBlock) => Promise<void>;
  /** The oldest first; those under way are in front. */
  readonly #blocks: MultitrackBlock[] = [];
  #underWay = 0;
  #settle: (() => void)[] = [];
  #heardAt = 0;
  /** How long the page stood still since nothing waited last. */
  #stillMs = 0;

  /** `write` must not fail, and writes in the order of its calls. */
  constructor(sampleRate: number, write: (block: MultitrackBlock) => Promise<void>) {
    this.#sampleRate = sampleRate;
    this.#write = write;
  }

  /** Settles when everything is written. */
  get drained(): Promise<void> {
    return new Promise((resolve) => {
      this.#settle.push(resolve);
      this.#next();
    });
  }

  /** What holds the blocks up is the computer, not the disk. */
  get isPageBusy(): boolean {
    return this.#stillMs > BUSY_MS;
  }

  /** Blocks come from now on, as after a pause. */
  begin(): void {
    this.#heardAt = performance.now();
  }

  /** Whether there was room for it. */
  add(block: MultitrackBlock): boolean {
    const still = performance.now() - this.#heardAt;
    this.#heardAt += still;
    if (this.#blocks.length === 0) this.#stillMs = 0;
    if (still > STILL_MS) this.#stillMs += still;
    const blocks = [...this.#blocks, block];
    const sum = (sizeOf: (one: MultitrackBlock) => number) => blocks.reduce((all, one) => all + sizeOf(one), 0);
    if (sum(({ frames }) => frames) > LONGEST_WAIT_SECONDS * this.#sampleRate) return false;
    if (sum(bytesOf) > MOST_WAITING_BYTES) return false;
    this.#blocks.push(block);
    this.#next();
    return true;
  }

  #next(): void {
    while (this.#underWay < Math.min(MOST_UNDER_WAY, this.#blocks.length)) {
      const block = this.#blocks[this.#underWay];
      if (!block) return;
      this.#underWay += 1;
      void this.#write(block).then(() => {
        this.#underWay -= 1;
        this.#blocks.shift();
        this.#next();
      });
    }
    if (this.#blocks.length > 0) return;
    for (const resolve of this.#settle.splice(0)) resolve();
  }
}

const bytesOf = ({ buffers }: MultitrackBlock): number => buffers.reduce((sum, { byteLength }) => sum + byteLength, 0);
