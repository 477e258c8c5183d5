import { Refusal } from '../../../shared/refusal.ts';
import { ANALYSIS_SIZE } from '../model/person-mask.ts';
import type { LivePicture } from './live-frames.ts';
import type { PersonWorkerMessage, PersonWorkerOrder } from './person-worker.ts';

const [START_MS, STALL_MS] = [15_000, 1200];

export type Segmented = { readonly mask: Uint8Array; readonly milliseconds: number };

/** The worker that finds people, asked one thing at a time. Whatever fails, fails with a sentence for the operator. */
export class PersonSegmenter {
  readonly #worker: Worker;
  readonly #sheet = new OffscreenCanvas(ANALYSIS_SIZE.width, ANALYSIS_SIZE.height);
  #hear: ((answer: PersonWorkerMessage | Refusal) => void) | undefined;

  constructor(worker: Worker) {
    this.#worker = worker;
    worker.onmessage = ({ data }: MessageEvent<PersonWorkerMessage>) => this.#hear?.(data);
    worker.onerror = () => this.#hear?.(new Refusal('AI worker unavailable / original video retained'));
  }

  async start(): Promise<void> {
    await this.#ask({ type: 'init' }, START_MS, 'AI startup timed out / original video retained');
  }

  async segment(source: LivePicture): Promise<Segmented> {
    const order = { type: 'frame', frame: this.#capture(source) } as const;
    const answer = await this.#ask(order, STALL_MS, 'AI inference stalled / original video retained');
    if (answer.type !== 'mask') throw new Refusal('Person mask unavailable / AI bypassed');
    return answer;
  }

  /** Whoever waits for an answer is let go. */
  close(): void {
    this.#worker.terminate();
    this.#hear?.(new Refusal('AI unavailable / original video retained'));
  }

  /** Stretched over the whole sheet: stretching the mask back undoes that. */
  #capture(source: LivePicture): ImageBitmap {
    try {
      // A frame of another site's video is refused here; drawn as it is, it would spoil the sheet.
      const frame = new VideoFrame(source, { timestamp: 0 });
      this.#sheet.getContext('2d')?.drawImage(frame, 0, 0, ANALYSIS_SIZE.width, ANALYSIS_SIZE.height);
      frame.close();
      return this.#sheet.transferToImageBitmap();
    } catch {
      throw new Refusal('AI capture unavailable / original video retained');
    }
  }

  #ask(order: PersonWorkerOrder, patienceMs: number, late: string): Promise<PersonWorkerMessage> {
    return new Promise((resolve, reject) => {
      const watchdog = setTimeout(() => this.#hear?.(new Refusal(late)), patienceMs);
      this.#hear = (answer) => {
        clearTimeout(watchdog);
        this.#hear = undefined;
        if (answer instanceof Refusal) reject(answer);
        else if (answer.type === 'error') reject(new Refusal(`${answer.message} / AI bypassed`));
        else resolve(answer);
      };
      this.#worker.postMessage(order, order.type === 'frame' ? [order.frame] : []);
    });
  }
}
