import type { Brush } from '../looks/brush.ts';
import { type Fading, faded } from '../looks/fading.ts';
import { finished } from '../looks/finish.ts';
import { leaningSheet } from '../looks/leaning.ts';
import { begin, drawSheet, newCanvas } from '../looks/sheet.ts';
import type { Tile } from '../looks/tile.ts';
import type { LayerBlend } from '../model/layer-choices.ts';
import type { Rect, Size } from '../model/layer-media.ts';
import type { Lean, Matrix } from '../scene/matrix.ts';
import type { Finish } from '../scene/scene-layer.ts';
import { type GlassStroke, paintGlass } from './glass.ts';

/**
 * One step of painting a picture, with nothing left to decide, measure or load: a worker can do it as well as the page.
 * Tiles travel there once, and are then named by a number.
 */
export type Stroke<Named = Tile> = GlassStroke | FillStroke | TileStroke<Named> | FrameStroke;

/** How something lies on the canvas. */
export type Laid = {
  /** From its own measures to the pixels of the canvas. */
  readonly matrix: Matrix;
  readonly opacity: number;
  readonly blend: LayerBlend;
  readonly clip?: { readonly matrix: Matrix; readonly box: Size };
};

type FillStroke = Laid & { readonly kind: 'fill'; readonly color: string; readonly size: Size };

type TileStroke<Named> = Laid & {
  readonly kind: 'tile';
  readonly tile: Named;
  readonly fading?: Fading<Named>;
  readonly finish?: Finish;
  readonly isSmooth: boolean;
};

/** A picture that is another one with the next frame. */
type FrameStroke = Laid & {
  readonly kind: 'frame';
  readonly image: CanvasImageSource;
  readonly place: Rect;
  readonly filter?: string;
  readonly leaning?: Leaning;
};

type Leaning = { readonly lean: Lean; readonly box: Size; readonly resolution: number };

/** Stands for a picture that can't be drawn. It costs its own layer, not those over it. */
export const FAILED = '#111722';

/** Paints the whole canvas anew. */
export function paintStrokes(brush: Brush, strokes: Iterable<Stroke>): void {
  brush.reset();
  for (const stroke of strokes) {
    if (stroke.kind === 'glass') {
      paintGlass(brush, stroke);
      continue;
    }
    const { matrix, opacity, blend, clip } = stroke;
    // Sparks come by the hundred, and leave nothing behind that would have to be put back.
    if (clip) {
      brush.save();
      brush.setTransform(...clip.matrix);
      brush.beginPath();
      brush.rect(0, 0, clip.box.width, clip.box.height);
      brush.clip();
    }
    brush.setTransform(...matrix);
    brush.globalAlpha = opacity;
    brush.globalCompositeOperation = blend === 'normal' ? 'source-over' : blend;
    if (stroke.kind === 'fill') fill(brush, stroke);
    else placeImage(brush, stroke);
    if (clip) brush.restore();
  }
}

function fill(brush: Brush, { color, size }: FillStroke): void {
  brush.fillStyle = color;
  brush.fillRect(0, 0, size.width, size.height);
}

function placeImage(brush: Brush, stroke: TileStroke<Tile> | FrameStroke): void {
  const isTile = stroke.kind === 'tile';
  const filter = !isTile && stroke.filter;
  brush.imageSmoothingEnabled = !isTile || stroke.isSmooth;
  if (filter) brush.filter = filter;
  try {
    const { image, place } = isTile ? finished(faded(stroke.tile, stroke.fading), stroke.finish) : leaned(stroke);
    brush.drawImage(image, place.x, place.y, place.width, place.height);
  } catch {
    const { x, y, width, height } = isTile ? stroke.tile.place : stroke.place;
    brush.fillStyle = FAILED;
    brush.fillRect(x, y, width, height);
  }
  if (filter) brush.filter = 'none';
}

const uprightSheet = newCanvas();

function leaned({ image, place, leaning }: FrameStroke): Pick<FrameStroke, 'image' | 'place'> {
  if (!leaning) return { image, place };
  const { lean, box, resolution } = leaning;
  const upright = begin(uprightSheet, { x: 0, y: 0, ...box }, resolution);
  upright.brush.drawImage(image, place.x, place.y, place.width, place.height);
  const sheet = leaningSheet((piece) => drawSheet(piece, upright), upright.place, lean, resolution);
  return { image: sheet.brush.canvas, place: sheet.place };
}
