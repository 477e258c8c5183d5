import { frameMark } from '../../video/engine/live-frames.ts';
import { MasterPass } from '../../video/engine/master-pass.ts';
import { arrivals } from '../looks/arrivals.ts';
import type { MasterEffects } from '../model/effects.ts';
import type { Size } from '../model/layer-media.ts';
import type { Picture } from '../scene/picture.ts';
import { type FindPicture, type Overlay, PicturePainter } from './picture-painter.ts';

/** Paints a picture under the master effects and colours: for monitors, outputs, the stream and stills alike. */
export class MasterPainter {
  readonly #pass: MasterPass;
  readonly #painter: PicturePainter;
  readonly #findPicture: FindPicture;

  /** The canvas is black until `onShown` hears of the first picture. */
  constructor(canvas: HTMLCanvasElement, findPicture: FindPicture, onShown: () => void) {
    this.#pass = new MasterPass(canvas, onShown);
    this.#painter = new PicturePainter(findPicture);
    this.#findPicture = findPicture;
  }

  /** Never waits, and does nothing where nothing has changed. A blackout is black at once. */
  paint(picture: Picture, effects: MasterEffects, size: Size, now: number, overlay?: Overlay): void {
    if (picture.length === 0) {
      this.#pass.darken();
      return;
    }
    const frames = picture
      .flatMap((part) => (part.kind === 'layer' ? part.parts : []))
      .map(({ content }) => (content.kind === 'live' ? this.#findPicture(content.layerId) : undefined))
      .map((live) => live && [live, frameMark(live)]);
    const content = [picture, arrivals.get(), frames, overlay?.content];
    this.#pass.ask({ effects, size, now, content, paint: (context) => this.#painter.paint(context, picture, overlay) });
  }

  close(): void {
    this.#pass.close();
  }
}
