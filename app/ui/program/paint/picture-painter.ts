import { sameContent } from '../../../shared/keep.ts';
import { colorTreatment } from '../../video/engine/color-treatment.ts';
import { paintBackdrop } from '../looks/backdrop.ts';
import type { Brush } from '../looks/brush.ts';
import { facesLoaded } from '../looks/faces.ts';
import { drawLeaning, leaningBounds } from '../looks/leaning.ts';
import { paintTextSlide } from '../looks/text-slide.ts';
import { needsSmoothing, tileResolution } from '../looks/tile.ts';
import { tileOf } from '../looks/tile-store.ts';
import type { LivePicture } from '../media/live-pictures.ts';
import { fitRect, type Rect, type Size } from '../model/layer-media.ts';
import { filterText } from '../scene/filter.ts';
import type { Matrix } from '../scene/matrix.ts';
import type { Picture } from '../scene/picture.ts';
import { placePart, picture as whole } from '../scene/placement.ts';
import type { ScenePart } from '../scene/scene.ts';
import type { LayerPart, Live, Painted, SceneLayer } from '../scene/scene-layer.ts';
import { paintGlass } from './glass.ts';

type FindPicture = (layerId: string) => LivePicture | undefined;

/** How a part of a layer is painted. */
type Spot = { readonly size: Size; readonly resolution: number; readonly grade: SceneLayer['grade'] };

/** Something as large as the picture, and all that its painting depends on. */
type Whole = { readonly canvas: OffscreenCanvas; readonly made: readonly unknown[] };

/** Less leaves every pixel as it is. */
const FAINTEST = 1 / 255;
/** Pixels, too few to show a shape. */
const LARGEST_DOT = 3;
/** The share of its box. */
const SPARK_FILLS = 0.4;

/** Paints what the audience sees into a canvas of any size: for the stream, for crowds and for small pictures. */
export class PicturePainter {
  readonly #wholes = new Map<ScenePart['kind'], Whole>();
  readonly #findPicture: FindPicture;

  constructor(findPicture: FindPicture) {
    this.#findPicture = findPicture;
  }

  /** `only`: the pixels that are painted anew. The others stay as they are. */
  paint(context: CanvasRenderingContext2D, picture: Picture, behind = '#000000', only?: Rect): void {
    const scale = context.canvas.width / whole.width;
    if (scale === 0) return;
    if (!only) context.reset();
    context.save();
    if (only) {
      context.beginPath();
      context.rect(only.x, only.y, only.width, only.height);
      context.clip();
      context.clearRect(only.x, only.y, only.width, only.height);
    }
    context.fillStyle = picture[0]?.kind === 'dark' ? '#05070b' : behind;
    context.fillRect(0, 0, context.canvas.width, context.canvas.height);
    context.scale(scale, scale);
    for (const part of picture) {
      switch (part.kind) {
        case 'dark':
          break;
        case 'backdrop':
          this.#placeWhole(context, part, scale, (brush) => paintBackdrop(brush, part));
          break;
        case 'text':
          this.#placeWhole(context, part, scale, (brush) => {
            brush.scale(scale, scale);
            paintTextSlide(brush, part);
          });
          break;
        case 'layer':
          this.#paintLayer(context, part, scale);
      }
    }
    context.restore();
  }

  #placeWhole(brush: Brush, part: ScenePart, scale: number, paint: (brush: Brush) => void): void {
    const made = [part, scale, facesLoaded()];
    let kept = this.#wholes.get(part.kind);
    if (!kept || !sameContent(kept.made, made)) {
      kept = { canvas: new OffscreenCanvas(whole.width * scale, whole.height * scale), made };
      paint(contextOf(kept.canvas));
      this.#wholes.set(part.kind, kept);
    }
    brush.drawImage(kept.canvas, 0, 0, whole.width, whole.height);
  }

  #paintLayer(context: CanvasRenderingContext2D, layer: SceneLayer, scale: number): void {
    const { box, matrix, blend, glass, parts } = layer;
    const resolution = tileResolution(matrix, box, scale);
    const onCanvas = scaled(matrix, scale);
    context.save();
    context.setTransform(...onCanvas);
    if (glass) paintGlass(context, glass);
    context.globalCompositeOperation = blend === 'normal' ? 'source-over' : blend;
    for (const part of parts) {
      if (part.opacity < FAINTEST) continue;
      const { content, size } = part;
      if (placeDot(context, part, onCanvas)) continue;
      // Sparks come by the hundred, and leave nothing behind that would have to be put back.
      const leavesTraces = part.clipped || content.kind === 'live';
      if (leavesTraces) context.save();
      if (part.clipped) {
        context.setTransform(...onCanvas);
        clipTo(context, box);
      }
      context.setTransform(...placePart(part, onCanvas));
      context.globalAlpha = part.opacity;
      const isLight = content.kind === 'painted' && content.look.kind === 'light';
      const spot = { size, resolution, grade: isLight ? null : layer.grade };
      try {
        if (content.kind === 'painted') placePainted(context, spot, content);
        else this.#placeLive(context, spot, content, scale);
      } catch {
        // A frame that can't be drawn costs its own layer, not those over it.
        context.fillStyle = '#111722';
        context.fillRect(0, 0, size.width, size.height);
      }
      if (leavesTraces) context.restore();
    }
    context.restore();
  }

  #placeLive(brush: Brush, spot: Spot, live: Live, scale: number): void {
    const { size, resolution } = spot;
    const found = this.#findPicture(live.layerId);
    if (!found && live.placeholder) placePainted(brush, spot, live.placeholder);
    // A video that is still loading shows nothing, as on the stage.
    const rect = found && fitRect(sizeOf(found), size, live.fit);
    if (!found || !rect) return;
    const image = graded(found, spot.grade);
    brush.imageSmoothingEnabled = true;
    brush.filter = filterText(live.filters, scale);
    if (!live.lean) {
      clipTo(brush, size);
      brush.drawImage(image, rect.x, rect.y, rect.width, rect.height);
      return;
    }
    const upright = contextOf(new OffscreenCanvas(size.width * resolution, size.height * resolution));
    upright.scale(resolution, resolution);
    upright.drawImage(image, rect.x, rect.y, rect.width, rect.height);
    const box = { x: 0, y: 0, ...size };
    const { x, y, width, height } = leaningBounds(live.lean, box);
    const leaning = contextOf(new OffscreenCanvas(width * resolution, height * resolution));
    leaning.scale(resolution, resolution);
    leaning.translate(-x, -y);
    drawLeaning(leaning, (piece) => piece.drawImage(upright.canvas, 0, 0, size.width, size.height), box, live.lean);
    brush.drawImage(leaning.canvas, x, y, width, height);
  }
}

function placePainted(brush: Brush, { size, resolution, grade }: Spot, painted: Painted): void {
  const { image, place } = tileOf(painted, size, resolution);
  brush.imageSmoothingEnabled = needsSmoothing(painted.look, size);
  brush.drawImage(graded(image, grade), place.x, place.y, place.width, place.height);
}

/** On a small picture a spark is a dot, which takes a tenth of the time of a tile. Tells whether the part was one. */
function placeDot(brush: Brush, { content, size, x, y, scale, opacity }: LayerPart, matrix: Matrix): boolean {
  if (content.kind !== 'painted' || content.look.kind !== 'light') return false;
  const [a, b, c, d, e, f] = matrix;
  const side = scale * Math.sqrt(Math.abs(a * d - b * c) * size.width * size.height);
  if (side > LARGEST_DOT) return false;
  brush.resetTransform();
  brush.globalAlpha = opacity * SPARK_FILLS;
  brush.fillStyle = content.look.color;
  brush.fillRect(a * x + c * y + e - side / 2, b * x + d * y + f - side / 2, side, side);
  return true;
}

const scaled = ([a, b, c, d, e, f]: Matrix, by: number): Matrix => [a * by, b * by, c * by, d * by, e * by, f * by];

function graded(image: CanvasImageSource, grade: Spot['grade']): CanvasImageSource {
  return (grade && colorTreatment.gradeCanvasDrawing(image, grade)) ?? image;
}

function contextOf(canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  return context;
}

function clipTo(brush: Brush, { width, height }: Size): void {
  brush.beginPath();
  brush.rect(0, 0, width, height);
  brush.clip();
}

function sizeOf(image: LivePicture): Size {
  return image instanceof HTMLVideoElement ? { width: image.videoWidth, height: image.videoHeight } : image;
}
