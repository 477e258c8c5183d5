import { sameContent } from '../../../shared/keep.ts';
import { wait } from '../../../shared/waiting.ts';
import type { MasterEffects } from '../../program/model/effects.ts';
import type { Size } from '../../program/model/layer-media.ts';
import { activeColorStack } from '../model/color-stack.ts';
import { buildMasterEffectFilter } from '../model/effect-filter.ts';
import { activeItems, hasAnimatedMasterEffects } from '../model/master-effects.ts';
import { showFrame } from './live-frames.ts';
import { MasterLook } from './master-look.ts';
import { SvgFilter } from './svg-filter.ts';
import { treatmentShop } from './treatment-shop.ts';

export type MasterOrder = {
  readonly effects: MasterEffects;
  readonly size: Size;
  /** The wall clock, in milliseconds. */
  readonly now: number;
  /** All that the painting depends on. */
  readonly content: readonly unknown[];
  /** Called when its turn has come: on a slow computer most orders never have one. */
  paint(context: CanvasRenderingContext2D): void;
};

/** Animated effects step with the wall clock, so all windows show the same steps. */
const STEP_MS = 50;

/**
 * Puts the master effects and then the master colours on a picture, and shows the result on a canvas. That keeps its
 * last picture until the next is whole, and a picture that stands still is painted once.
 */
export class MasterPass {
  readonly #canvas: HTMLCanvasElement;
  readonly #onShown: () => void;
  readonly #filter = new SvgFilter();
  readonly #look = new MasterLook(() => void this.#work());
  #sheets = newSheets();
  #order: MasterOrder | undefined;
  /** All that the newest picture was made of; nothing while the canvas is black. */
  #made: readonly unknown[] | undefined;
  #isBusy = false;

  constructor(canvas: HTMLCanvasElement, onShown: () => void) {
    this.#canvas = canvas;
    this.#onShown = onShown;
    this.darken();
  }

  /** Never waits, and may be called with every frame. */
  ask(order: MasterOrder): void {
    if (order.effects !== this.#order?.effects) this.#look.want(activeColorStack(order.effects));
    this.#order = order;
    void this.#work();
  }

  /** Black at once, whatever is under way, and whatever the effects would make of black. */
  darken(): void {
    this.#order = undefined;
    this.#made = undefined;
    const { width, height } = this.#canvas;
    this.#canvas.getContext('2d')?.fillRect(0, 0, width, height);
  }

  close(): void {
    this.#order = undefined;
    this.#made = undefined;
    this.#filter.close();
  }

  async #work(): Promise<void> {
    const order = this.#order;
    const { cube, isBaking } = this.#look;
    // The first picture waits for its colours.
    if (!order || this.#isBusy || (isBaking && !cube && !this.#made)) return;
    const { effects, size, now, content } = order;
    const step = hasAnimatedMasterEffects(effects) ? Math.floor(now / STEP_MS) : 0;
    const made = [content, size, activeItems(effects), step, cube];
    if (sameContent(made, this.#made)) return;
    this.#made = made;
    this.#isBusy = true;
    try {
      const began = performance.now();
      const sheet = this.#paint(order, (step * STEP_MS) / 1000);
      const colored = cube && treatmentShop.treat(sheet, size, { cube });
      if (!colored) this.#show(sheet, size);
      // The page has been held so long, and is now left to the others as long.
      const rest = wait(performance.now() - began);
      const picture = await colored;
      if (picture && this.#made === made) this.#show(picture, size);
      picture?.close();
      await rest;
    } catch (problem) {
      this.#look.fail(problem);
      // A picture from another site spoils a canvas for good.
      this.#sheets = newSheets();
    }
    this.#isBusy = false;
    void this.#work();
  }

  #paint({ effects, size, paint }: MasterOrder, seconds: number): HTMLCanvasElement {
    const [plain, filtered] = this.#sheets;
    paint(sized(plain, size));
    const primitives = buildMasterEffectFilter(effects, size, seconds);
    if (primitives.length === 0) return plain;
    this.#filter.draw(sized(filtered, size), plain, primitives);
    return filtered;
  }

  #show(picture: CanvasImageSource, size: Size): void {
    showFrame(this.#canvas, picture, size);
    this.#onShown();
  }
}

const newSheets = () => [document.createElement('canvas'), document.createElement('canvas')] as const;

function sized(canvas: HTMLCanvasElement, { width, height }: Size): CanvasRenderingContext2D {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  return context;
}
