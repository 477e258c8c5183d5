import { sameContent } from '../../../shared/keep.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { Alarm } from '../../../shared/waiting.ts';
import type { ColorStack } from '../model/color-stack.ts';
import type { Cube } from '../model/lut.ts';

const MOST_KEPT = 8;
const IDLE_MS = 20_000;

type CompiledColorStack = { readonly stack: ColorStack; readonly cube: Promise<Cube> };

/** Bakes the master colours of a window in a worker. Monitors and stream that show the same look share its table. */
class StackOven {
  /** By content: an output gets a new copy of the same stack with each line of a song. */
  #kept: readonly CompiledColorStack[] = [];
  #worker: Worker | undefined;
  readonly #waiting: ((cube: Cube | undefined) => void)[] = [];
  readonly #idle = new Alarm();

  compileMasterColorStack(stack: ColorStack): Promise<Cube> {
    const compiled = this.#kept.find((kept) => sameContent(kept.stack, stack)) ?? { stack, cube: this.#bake(stack) };
    this.#kept = [...this.#kept.filter((kept) => kept !== compiled), compiled].slice(-MOST_KEPT);
    return compiled.cube;
  }

  async #bake(stack: ColorStack): Promise<Cube> {
    this.#idle.stop();
    this.#worker ??= this.#start();
    this.#worker.postMessage(stack);
    const cube = await new Promise<Cube | undefined>((resolve) => this.#waiting.push(resolve));
    if (!cube) throw new Refusal('Color stack worker unavailable');
    return cube;
  }

  #start(): Worker {
    if (typeof Worker === 'undefined') throw new Refusal('Color stack requires worker support');
    const worker = new Worker(new URL('./master-color-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<Cube>) => {
      this.#waiting.shift()?.(data);
      if (this.#waiting.length === 0) this.#idle.set(IDLE_MS, () => this.#stop());
    };
    worker.onerror = () => this.#stop();
    return worker;
  }

  #stop(): void {
    this.#worker?.terminate();
    this.#worker = undefined;
    for (const answer of this.#waiting.splice(0)) answer(undefined);
  }
}

export const stackOven = new StackOven();
