import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { repeat, wait } from '../../../shared/waiting.ts';
import { Signal } from '../../shell/signal.ts';
import { ANALYSIS_SIZE, PersonAnalysisPacer, type PersonMask } from '../model/person-mask.ts';
import { tellConsole } from './color-trouble.ts';
import { hasFrame, type LivePicture } from './live-frames.ts';
import { PersonSegmenter } from './person-segmenter.ts';

const LOCK_NAME = 'corvellan-person-analysis-v1';
const CHANNEL_NAME = 'corvellan-person-analysis-budget-v1';
const TICK_MS = 32;
/** An older mask would cut the preacher where he stood before. */
const MASK_LASTS_MS = 1500;
/** A budget further ahead comes from a clock that has been set. */
const LONGEST_BUDGET_MS = 5000;

export type PersonMaskHandle = {
  /** The newest mask of what the picture shows, if there is a fresh one. Never waits. */
  get(picture: LivePicture): PersonMask | undefined;
  release(): void;
};

export type PersonAnalysisStatus = {
  readonly stage: 'idle' | 'loading' | 'ready';
  /** With one it is idle, until the operator asks. */
  readonly error: string;
};

/** Between the windows. `until`: the wall clock before which none begins an analysis. */
type Word = { readonly until?: number; readonly key?: string; readonly mask?: Uint8Array; readonly retry?: true };

type Wish = { readonly key: string; readonly picture: LivePicture };

/**
 * Finds the people in all pictures of a window that want a cut-out. The windows of a computer take turns: each queues
 * for one lock, and keeps one budget. They also share their masks, so a camera that three of them show is followed as
 * closely as by one.
 */
export class PersonAnalysis {
  readonly status = new Signal<PersonAnalysisStatus>({ stage: 'idle', error: '' });
  readonly #newWorker: () => Worker;
  readonly #wishes = new Map<PersonMaskHandle, Wish>();
  readonly #masks = new Map<string, PersonMask>();
  #channel: BroadcastChannel | undefined;
  #running: AbortController | undefined;
  #budgetUntil = 0;

  constructor(newWorker: () => Worker) {
    this.#newWorker = newWorker;
  }

  createPersonMaskHandle(): PersonMaskHandle {
    const handle: PersonMaskHandle = {
      get: (picture) => {
        const key = keyOf(picture);
        this.#wishes.set(handle, { key, picture });
        if (!this.#running && !this.status.get().error) void this.#run();
        const mask = this.#masks.get(key);
        return mask && performance.now() - mask.at < MASK_LASTS_MS ? mask : undefined;
      },
      release: () => {
        if (!this.#wishes.delete(handle) || this.#wishes.size > 0) return;
        this.#stop('');
        this.#channel?.close();
        this.#channel = undefined;
      },
    };
    return handle;
  }

  /** In every window: an output has no button of its own. */
  resetPersonAnalysis(): void {
    const everyone = new BroadcastChannel(CHANNEL_NAME);
    everyone.postMessage({ retry: true } satisfies Word);
    everyone.close();
    tellConsole('people', '');
  }

  async #run(): Promise<void> {
    const running = new AbortController();
    const { signal } = running;
    this.#running = running;
    this.status.set({ stage: 'loading', error: '' });
    try {
      this.#channel ??= new BroadcastChannel(CHANNEL_NAME);
      this.#channel.onmessage = ({ data }: MessageEvent<Word>) => this.#hear(data);
      const segmenter = new PersonSegmenter(this.#newWorker());
      signal.addEventListener('abort', () => segmenter.close());
      await segmenter.start();
      this.status.set({ stage: 'ready', error: '' });
      const pacer = new PersonAnalysisPacer();
      const analyse = () => this.#analyse(segmenter, pacer, signal);
      await repeat(
        TICK_MS,
        () => !signal.aborted,
        () => inTurn(signal, analyse),
      );
    } catch (problem) {
      if (signal.aborted) return;
      const error = problem instanceof Refusal ? problem.message : 'AI unavailable / original video retained';
      this.#stop(error);
      tellConsole('people', error);
    }
  }

  async #analyse(segmenter: PersonSegmenter, pacer: PersonAnalysisPacer, signal: AbortSignal): Promise<void> {
    for (let left = this.#budgetLeft(); left > 0; left = this.#budgetLeft()) await wait(left);
    const age = ({ key }: Wish): number => this.#masks.get(key)?.at ?? 0;
    const [oldest] = [...this.#wishes.values()]
      .filter(({ picture }) => hasFrame(picture))
      .sort((a, b) => age(a) - age(b));
    if (!oldest || signal.aborted) return;
    this.#tell({ until: Date.now() + pacer.interval });
    const { mask, milliseconds } = await segmenter.segment(oldest.picture);
    refuseUnless(pacer.update(milliseconds), 'AI bypassed to protect live performance');
    this.#tell({ until: Date.now() + Math.min(500, 4 * milliseconds), key: oldest.key, mask });
  }

  #budgetLeft(): number {
    const left = this.#budgetUntil - Date.now();
    if (left > LONGEST_BUDGET_MS) this.#budgetUntil = 0;
    return left > LONGEST_BUDGET_MS ? 0 : left;
  }

  #tell(word: Word): void {
    this.#hear(word);
    this.#channel?.postMessage(word);
  }

  #hear({ until = 0, key, mask, retry }: Word): void {
    if (retry) {
      this.#stop('');
      this.#budgetUntil = 0;
    }
    if (until < Date.now() + LONGEST_BUDGET_MS) this.#budgetUntil = Math.max(this.#budgetUntil, until);
    const isWanted = [...this.#wishes.values()].some((wish) => wish.key === key);
    if (key && mask && isWanted) this.#masks.set(key, { bytes: mask, ...ANALYSIS_SIZE, at: performance.now() });
  }

  #stop(error: string): void {
    this.#running?.abort();
    this.#running = undefined;
    this.#masks.clear();
    this.status.set({ stage: 'idle', error });
  }
}

/** Waits in line. A window that only tried the lock could lose time after time, and show the room on air. */
async function inTurn(signal: AbortSignal, work: () => Promise<void>): Promise<void> {
  // Only secure pages have locks.
  if (!navigator.locks) return work();
  try {
    await navigator.locks.request(LOCK_NAME, { signal }, work);
  } catch (problem) {
    throw problem instanceof Refusal ? problem : new Refusal('AI scheduling unavailable / original video retained');
  }
}

const ownKeys = new WeakMap<LivePicture, string>();

/** A camera has the same in every window. Two players of one file don't: each may stand at another place of it. */
function keyOf(picture: LivePicture): string {
  const stream = picture instanceof HTMLVideoElement ? picture.srcObject : null;
  if (stream instanceof MediaStream) return stream.getVideoTracks()[0]?.getSettings().deviceId ?? stream.id;
  const key = ownKeys.get(picture) ?? String(Math.random());
  ownKeys.set(picture, key);
  return key;
}

export const personAnalysis = new PersonAnalysis(() => new Worker('/vision/person-worker.js'));
