import { Refusal } from '../../../shared/refusal.ts';
import type { Size } from '../../program/model/layer-media.ts';
import type { Cube } from '../model/lut.ts';
import type { PersonMask } from '../model/person-mask.ts';
import type { Treatment } from '../model/treatment.ts';
import type { LivePicture } from './live-frames.ts';
import type { TreatmentOrder, TreatmentReply } from './treatment-worker.ts';

/** Those of every camera and monitor. A dragged slider bakes a new one with each step. */
const MOST_TABLES = 12;

/**
 * Treats all moving pictures of a window in one worker, with one graphics context. Each asks for one frame at a time,
 * so they take turns, and the page never waits. The worker stays: a new one would have to link its shader again.
 */
class TreatmentShop {
  #worker: Worker | undefined;
  readonly #waiting: ((reply: TreatmentReply) => void)[] = [];
  /** The tables that the worker holds; the one that was needed longest ago comes first. */
  readonly #names = new Map<Float32Array, number>();
  #named = 0;

  /** What the source shows now, at this size. */
  async treat(source: LivePicture, size: Size, { cube, ...rest }: Treatment, mask?: PersonMask): Promise<ImageBitmap> {
    this.#worker ??= this.#start();
    const frame = new VideoFrame(source, { timestamp: 0 });
    const order: TreatmentOrder = {
      ...rest,
      frame,
      size,
      mask,
      cube: cube && this.#lend(cube),
      recalled: this.#recall(),
    };
    this.#worker.postMessage(order, [frame]);
    const reply = await new Promise<TreatmentReply>((resolve) => this.#waiting.push(resolve));
    if ('error' in reply) throw new Refusal(reply.error);
    return reply.picture;
  }

  #lend({ table, ...cube }: Cube): TreatmentOrder['cube'] {
    const known = this.#names.get(table);
    const name = known ?? ++this.#named;
    this.#names.delete(table);
    this.#names.set(table, name);
    return known === undefined ? { ...cube, name, table } : { ...cube, name };
  }

  #recall(): readonly number[] {
    const old = [...this.#names].slice(0, -MOST_TABLES);
    for (const [table] of old) this.#names.delete(table);
    return old.map(([, name]) => name);
  }

  #start(): Worker {
    const worker = new Worker(new URL('./treatment-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<TreatmentReply>) => this.#waiting.shift()?.(data);
    worker.onerror = () => {
      worker.terminate();
      this.#worker = undefined;
      this.#names.clear();
      for (const answer of this.#waiting.splice(0)) answer({ error: 'Video processing unavailable' });
    };
    return worker;
  }
}

export const treatmentShop = new TreatmentShop();
