import { sameContent } from '../../../shared/keep.ts';
import type { Size } from '../../program/model/layer-media.ts';
import type { Treatment } from '../model/treatment.ts';
import { reportFailedPass } from './color-trouble.ts';
import { frameMark, hasFrame, type LivePicture, notePainted, showFrame, sizeOf } from './live-frames.ts';
import { type PersonMaskHandle, personAnalysis } from './person-analysis.ts';
import { treatmentShop } from './treatment-shop.ts';

/** A timer: a minimised window gets no frames, and its stream goes on. */
const TICK_MS = 16;
/** An audience waits a second for a new picture: by then it has to be there, with a mask or without. */
const FIRST_MASK_MS = 900;
/** A mask is too coarse to be worth more. */
const WIDEST_CUT_OUT = 1280;

/**
 * A camera, video or pattern with its table, grade and key, on a canvas that stands in its place. It is treated a frame
 * at a time, and only when something has changed; until then the last frame stays.
 */
export class TreatedPicture {
  readonly #canvas: HTMLCanvasElement;
  readonly #findSource: () => LivePicture | undefined;
  readonly #onCovering: (covers: boolean) => void;
  readonly #ticking = setInterval(() => this.#tick(), TICK_MS);
  #treatment: Treatment | undefined;
  #room: Size = { width: 0, height: 0 };
  #masks: PersonMaskHandle | undefined;
  /** All that the newest frame was made of. */
  #made: readonly unknown[] = [];
  /** Isn't tried again. */
  #failed: readonly [LivePicture, Treatment] | undefined;
  #isBusy = false;
  /** Before that nothing is shown without a mask: the room would be seen, and then vanish. */
  #masklessFrom = performance.now() + FIRST_MASK_MS;

  /** The canvas covers the source from now on. `onCovering` hears when a failure uncovers it, and when that is over. */
  constructor(
    canvas: HTMLCanvasElement,
    findSource: () => LivePicture | undefined,
    onCovering: (covers: boolean) => void,
  ) {
    this.#canvas = canvas;
    this.#findSource = findSource;
    this.#onCovering = onCovering;
    // What the audience sees already must not blink. A camera that is only opening isn't seen before its key.
    const source = findSource();
    if (!source || !hasFrame(source)) return;
    showFrame(canvas, source, sizeOf(source));
    this.#masklessFrom = 0;
  }

  /** `room`: the pixels in which it is shown. With none it rests. */
  update(treatment: Treatment, room: Size): void {
    this.#treatment = treatment;
    this.#room = room;
  }

  close(): void {
    clearInterval(this.#ticking);
    this.#treatment = undefined;
    this.#releaseMasks();
  }

  #tick(): void {
    const treatment = this.#treatment;
    if (!treatment || this.#isBusy) return;
    const source = this.#findSource();
    if (!source) this.#clear();
    const rests = !source || this.#room.width === 0 || sameContent(this.#failed, [source, treatment]);
    if (rests || treatment.removal?.mode !== 'ai') this.#releaseMasks();
    else this.#masks ??= personAnalysis.createPersonMaskHandle();
    if (!rests && hasFrame(source)) void this.#treat(source, treatment);
  }

  async #treat(source: LivePicture, treatment: Treatment): Promise<void> {
    const mask = this.#masks?.get(source);
    const mayCome = this.#masks && !personAnalysis.status.get().error;
    if (mayCome && !mask && performance.now() < this.#masklessFrom) return;
    const size = this.#sizeFor(sizeOf(source));
    const made = [source, frameMark(source), treatment, size, mask?.at];
    if (sameContent(made, this.#made)) return;
    this.#made = made;
    this.#isBusy = true;
    try {
      const picture = await treatmentShop.treat(source, size, treatment, mask);
      if (this.#treatment) showFrame(this.#canvas, picture, size);
      picture.close();
      this.#setFailed(undefined);
    } catch (problem) {
      reportFailedPass(problem);
      this.#setFailed([source, treatment]);
    } finally {
      this.#isBusy = false;
    }
  }

  #setFailed(failed: readonly [LivePicture, Treatment] | undefined): void {
    const isNews = !failed !== !this.#failed;
    this.#failed = failed;
    if (isNews && this.#treatment) this.#onCovering(!failed);
  }

  /** Enough to fill its room, and never more than the source has. */
  #sizeFor({ width, height }: Size): Size {
    const filling = Math.max(this.#room.width / width, this.#room.height / height);
    const scale = Math.min(1, filling, this.#masks ? WIDEST_CUT_OUT / width : 1);
    return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
  }

  /** A source that is gone leaves no frame standing. */
  #clear(): void {
    if (this.#made.length === 0) return;
    this.#made = [];
    this.#canvas.getContext('2d')?.reset();
    notePainted(this.#canvas);
  }

  #releaseMasks(): void {
    this.#masks?.release();
    this.#masks = undefined;
  }
}
