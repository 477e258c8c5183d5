import { colorTreatment } from '../../video/engine/color-treatment.ts';
import { loadFaces } from '../looks/faces.ts';
import { HeldPictures } from '../media/held-pictures.ts';
import { livePictures } from '../media/live-pictures.ts';
import type { Size } from '../model/layer-media.ts';
import type { ProgramState } from '../model/program-state.ts';
import { type Picture, pictureOf, type Showing, showing } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import { lastGood } from './last-good.ts';
import { PicturePainter } from './picture-painter.ts';

/** The size of the canvas for a resolution setting. */
export function outputResolution(setting: string): Size {
  return setting === '4k' ? { width: 2 * whole.width, height: 2 * whole.height } : whole;
}

/** Paints an output into a canvas, a frame with each call, and plays for itself what moves in it. The stream is one. */
export class ProgramPainter {
  readonly #held: HeldPictures;
  readonly #painter: PicturePainter;
  readonly #kept = lastGood<Picture[number]>();
  #showing: Showing | undefined;

  constructor(surface: string) {
    this.#held = new HeldPictures(surface);
    this.#painter = new PicturePainter((layerId) => livePictures.find(surface, layerId));
    void loadFaces();
  }

  /** Never waits: what isn't there yet comes with a later frame. */
  drawProgramOutput(context: CanvasRenderingContext2D, output: ProgramState, now: number): void {
    const picture = this.#kept(() => {
      this.#showing = showing(this.#showing, output.cue, now);
      return pictureOf(output, { now, shownSince: this.#showing.since });
    });
    this.#held.hold(picture, context.canvas.width / whole.width);
    this.#painter.paint(context, picture);
    if (!output.blackout) colorTreatment.applyMasterEffects(context.canvas, output.masterEffects);
  }

  /** Stops its videos and lets go of its cameras. */
  close(): void {
    this.#held.close();
  }
}
