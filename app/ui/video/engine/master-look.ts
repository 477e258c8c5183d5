import { sameContent } from '../../../shared/keep.ts';
import type { ColorStack } from '../model/color-stack.ts';
import type { Cube } from '../model/lut.ts';
import { reportFailedPass } from './color-trouble.ts';
import { stackOven } from './stack-oven.ts';

/**
 * The master colours of one picture, as one table. While a stack bakes the old look stays; of the steps of a drag, those
 * are baked for which there is time, and always the last.
 */
export class MasterLook {
  /** Nothing where the colours stay as they are, also after a failure. */
  cube: Cube | undefined;
  isBaking = false;
  #wanted: ColorStack = [];
  readonly #onBaked: () => void;

  constructor(onBaked: () => void) {
    this.#onBaked = onBaked;
  }

  want(stack: ColorStack): void {
    if (sameContent(stack, this.#wanted)) return;
    this.#wanted = stack;
    if (stack.length === 0) this.cube = undefined;
    else if (!this.isBaking) void this.#bake();
  }

  /** It isn't tried again until the stack changes. */
  fail(problem: unknown): void {
    this.cube = undefined;
    reportFailedPass(problem);
  }

  async #bake(): Promise<void> {
    const stack = this.#wanted;
    this.isBaking = true;
    try {
      const cube = await stackOven.compileMasterColorStack(stack);
      if (this.#wanted.length > 0) this.cube = cube;
    } catch (problem) {
      this.fail(problem);
    }
    this.isBaking = false;
    if (this.#wanted !== stack && this.#wanted.length > 0) void this.#bake();
    this.#onBaked();
  }
}
