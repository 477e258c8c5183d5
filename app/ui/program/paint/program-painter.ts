import { needsMasterPass } from '../../video/model/master-effects.ts';
import { loadFaces } from '../looks/faces.ts';
import { Changeover } from '../media/changeover.ts';
import { HeldPictures } from '../media/held-pictures.ts';
import { livePictures } from '../media/live-pictures.ts';
import { quickToDraw } from '../media/quick-frames.ts';
import type { Size } from '../model/layer-media.ts';
import type { ProgramState } from '../model/program-state.ts';
import { picture as whole } from '../scene/placement.ts';
import { GroundLight } from './ground-light.ts';
import { MasterPainter } from './master-painter.ts';
import { type FindPicture, type Overlay, PicturePainter } from './picture-painter.ts';

/** The size of the canvas for a resolution setting. */
export function outputResolution(setting: string): Size {
  return setting === '4k' ? { width: 2 * whole.width, height: 2 * whole.height } : whole;
}

type FindOverlay = (shown: ProgramState) => Overlay | undefined;

type Master = { readonly painter: MasterPainter; readonly canvas: HTMLCanvasElement };

/** Paints an output into a canvas, a frame with each call, and plays for itself what moves in it. The stream is one. */
export class ProgramPainter {
  readonly #held: HeldPictures;
  readonly #painter: PicturePainter;
  readonly #changeover: Changeover;
  readonly #ground: GroundLight;
  readonly #findPicture: FindPicture;
  #master: Master | undefined;
  /** The last frame was a picture without master effects. */
  #wasPlain = false;

  constructor(surface: string) {
    this.#held = new HeldPictures(surface);
    this.#changeover = new Changeover(surface);
    this.#findPicture = (layerId) => quickToDraw(livePictures.find(surface, layerId));
    this.#painter = new PicturePainter(this.#findPicture);
    this.#ground = new GroundLight(this.#findPicture);
    void loadFaces();
  }

  /** Never waits: until the next picture is whole, the last one stays. `over`: what lies over the one that is shown. */
  drawProgramOutput(context: CanvasRenderingContext2D, output: ProgramState, now: number, over?: FindOverlay): void {
    const { program, picture: plain, coming } = this.#changeover.at(output, now);
    const overlay = over?.(program);
    this.#held.hold([...plain, ...coming], context.canvas.width / whole.width);
    const picture = this.#ground.under(plain);
    const { width, height } = context.canvas;
    if (needsMasterPass(program.masterEffects)) this.#master ??= this.#openMaster();
    else this.#closeMaster();
    this.#master?.painter.paint(picture, program.masterEffects, { width, height }, now, overlay);
    // A plain picture stays until the first with the master effects is there. Out of the black, none comes before it.
    this.#wasPlain = picture.length > 0 && (!this.#master || this.#wasPlain);
    if (this.#master && !this.#wasPlain) {
      context.reset();
      context.drawImage(this.#master.canvas, 0, 0, width, height);
    } else {
      this.#painter.paint(context, picture, overlay);
    }
  }

  /** Stops its videos and lets go of its cameras. */
  close(): void {
    this.#held.close();
    this.#closeMaster();
  }

  #openMaster(): Master {
    const canvas = document.createElement('canvas');
    const painter = new MasterPainter(canvas, this.#findPicture, () => {
      this.#wasPlain = false;
    });
    return { painter, canvas };
  }

  #closeMaster(): void {
    this.#master?.painter.close();
    this.#master = undefined;
  }
}
