import { clamp } from '../../../shared/clamp.ts';
import type { Begun, Easel, Wanted } from './easel.ts';
import type { Stroke } from './stroke.ts';
import type { StrokeOrder, StrokeReply } from './stroke-worker.ts';
import { TileLoans } from './tile-loans.ts';

type Job = { readonly easel: Easel; readonly picture: Begun };

type Hand = {
  readonly worker: Worker;
  readonly loans: TileLoans;
  /** Not before it has loaded, and never again after a fault. */
  isReady: boolean;
  job: Job | undefined;
};

const MOST_HANDS = 4;
/** Pictures are asked for with the frames of the screen: one that is almost due doesn't wait for the next. */
const ALMOST = 0.8;

/**
 * Paints the crowded canvases of a window in workers, a whole picture in each. The page only waits for a picture that
 * is urgent, and for whatever no worker can paint.
 */
export class PaintShop {
  readonly #easels = new Set<Easel>();
  readonly #mostHands: number;
  #hands: readonly Hand[] = [];

  /** Half of the processors are left to the sound, the stream and the other windows. */
  constructor(processors: number) {
    this.#mostHands = clamp(Math.floor(processors / 2), 1, MOST_HANDS);
  }

  show(easel: Easel, wanted: Wanted): void {
    easel.wanted = wanted;
    this.#easels.add(easel);
    if (this.#hands.length === 0) this.#hire();
    this.#handOut();
  }

  /** The workers end with the last easel, and their tiles with them. */
  close(easel: Easel): void {
    easel.close();
    this.#easels.delete(easel);
    if (this.#easels.size > 0) return;
    for (const { worker } of this.#hands) worker.terminate();
    this.#hands = [];
  }

  #handOut(): void {
    for (const easel of [...this.#easels].sort((a, b) => a.begunAt - b.begunAt)) {
      const { wanted } = easel;
      if (!wanted) continue;
      const ready = this.#hands.filter(({ isReady }) => isReady);
      const free = ready.find(({ job }) => !job);
      if (easel.isUrgent || ready.length === 0) easel.paint(easel.begin(wanted));
      else if (!free) this.#hire();
      else if (isDue(easel, ready)) this.#give(free, { easel, picture: easel.begin(wanted) });
    }
  }

  #give(hand: Hand, job: Job): void {
    const { width, height } = job.picture;
    const frames: VideoFrame[] = [];
    const frozen = (stroke: Stroke): Stroke => {
      if (stroke.kind !== 'frame') return stroke;
      const image = new VideoFrame(stroke.image, { timestamp: 0 });
      frames.push(image);
      return { ...stroke, image };
    };
    try {
      hand.loans.lend(Array.from(job.picture.strokes(), frozen), (order) =>
        hand.worker.postMessage({ width, height, ...order } satisfies StrokeOrder, frames),
      );
      hand.job = job;
    } catch {
      // A video from another site may be shown, but not handed on.
      for (const frame of frames) frame.close();
      job.easel.paint(job.picture);
    }
  }

  /** One after the other, as long as all are busy. After a fault none: the next would fail alike. */
  #hire(): void {
    if (this.#hands.length >= this.#mostHands || !this.#hands.every(({ isReady }) => isReady)) return;
    const worker = new Worker(new URL('./stroke-worker.ts', import.meta.url), { type: 'module' });
    const hand: Hand = { worker, loans: new TileLoans(), isReady: false, job: undefined };
    worker.onmessage = ({ data }: MessageEvent<StrokeReply>) => {
      if (data === 'ready') hand.isReady = true;
      else hand.job?.easel.receive(hand.job.picture, data);
      hand.job = undefined;
      this.#handOut();
    };
    worker.onerror = () => {
      worker.terminate();
      hand.isReady = false;
      hand.job?.easel.paint(hand.job.picture);
      hand.job = undefined;
      this.#handOut();
    };
    this.#hands = [...this.#hands, hand];
  }
}

/** Pictures that several hands paint are begun evenly. Else they would come in bursts, with a long rest after each. */
function isDue(easel: Easel, ready: readonly Hand[]): boolean {
  const isAtWork = ready.some(({ job }) => job?.easel === easel);
  return !isAtWork || performance.now() - easel.begunAt >= (ALMOST * easel.takes) / ready.length;
}

export const paintShop = new PaintShop(navigator.hardwareConcurrency);
