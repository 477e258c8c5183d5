import { sameContent } from '../../../shared/keep.ts';
import { hasPicture, type LivePicture, sizeOf } from '../../video/engine/live-frames.ts';
import { paintBackdrop } from '../looks/backdrop.ts';
import type { Brush } from '../looks/brush.ts';
import { facesLoaded } from '../looks/faces.ts';
import { glassOutline } from '../looks/glass.ts';
import { restored } from '../looks/restored.ts';
import { cleared, newCanvas } from '../looks/sheet.ts';
import { paintTextSlide } from '../looks/text-slide.ts';
import { needsSmoothing, type Tile, tileResolution } from '../looks/tile.ts';
import { tilesOf } from '../looks/tile-store.ts';
import { filterText } from '../model/filter.ts';
import { fitRect, type Size } from '../model/layer-media.ts';
import type { Matrix } from '../scene/matrix.ts';
import type { Picture } from '../scene/picture.ts';
import { placePart, picture as whole } from '../scene/placement.ts';
import type { ScenePart } from '../scene/scene.ts';
import type { Glass, LayerPart, Live, Painted, SceneLayer } from '../scene/scene-layer.ts';
import { FAILED, type Laid, paintStrokes, type Stroke } from './stroke.ts';

export type FindPicture = (layerId: string) => LivePicture | undefined;

/** What lies over a picture, and under its master effects. `content` is another whenever it would look different. */
export type Overlay = { readonly content: unknown; draw(brush: Brush): void };

/** How a part of a layer is painted. */
type Spot = {
  readonly laid: Laid;
  readonly size: Size;
  readonly resolution: number;
};

/** Something as large as the picture, and all that its painting depends on. */
type Whole = { readonly tile: Tile; readonly made: readonly unknown[] };

/** Less leaves every pixel as it is. */
const FAINTEST = 1 / 255;
/** Pixels, too few to show a shape. */
const LARGEST_DOT = 3;
/** The share of its box. */
const SPARK_FILLS = 0.4;
const ONE_PIXEL: Size = { width: 1, height: 1 };

/** Paints what the audience sees into a canvas of any size: for the stream, for crowds and for small pictures. */
export class PicturePainter {
  readonly #wholes = new Map<ScenePart['kind'], Whole>();
  readonly #findPicture: FindPicture;

  constructor(findPicture: FindPicture) {
    this.#findPicture = findPicture;
  }

  paint(brush: Brush, picture: Picture, overlay?: Overlay): void {
    if (brush.canvas.width > 0) paintStrokes(brush, this.strokes(picture, brush.canvas));
    if (!overlay) return;
    brush.resetTransform();
    brush.globalAlpha = 1;
    brush.globalCompositeOperation = 'source-over';
    brush.imageSmoothingEnabled = true;
    overlay.draw(brush);
  }

  /** One by one: the image of a stroke may be painted over for the next. */
  *strokes(picture: Picture, { width, height }: Size, behind = '#000000'): Generator<Stroke> {
    const scale = width / whole.width;
    const color = picture[0]?.kind === 'dark' ? '#05070b' : behind;
    yield { kind: 'fill', color, size: { width, height }, ...upright(1) };
    for (const part of picture) {
      if (part.kind === 'layer') yield* this.#layerStrokes(part, scale);
      else if (part.kind !== 'dark') {
        yield { kind: 'tile', tile: this.#wholeOf(part, scale), isSmooth: true, ...upright(scale) };
      }
    }
  }

  #wholeOf(part: ScenePart, scale: number): Tile {
    const made = [part, scale, facesLoaded(), restored.get()];
    const kept = this.#wholes.get(part.kind);
    if (kept && sameContent(kept.made, made)) return kept.tile;
    const brush = cleared(newCanvas(), Math.max(1, whole.width * scale), Math.max(1, whole.height * scale));
    if (part.kind === 'backdrop') paintBackdrop(brush, part);
    else {
      brush.scale(scale, scale);
      paintTextSlide(brush, part);
    }
    const tile = { image: brush.canvas.transferToImageBitmap(), place: { x: 0, y: 0, ...whole } };
    this.#wholes.set(part.kind, { tile, made });
    return tile;
  }

  *#layerStrokes({ box, matrix, blend, glass, parts }: SceneLayer, scale: number): Generator<Stroke> {
    const resolution = tileResolution(matrix, box, scale);
    const onCanvas = scaled(matrix, scale);
    if (glass) yield glassStroke(glass, onCanvas);
    for (const part of parts) {
      const { content, size, opacity, clipped } = part;
      if (opacity < FAINTEST) continue;
      const dot = dotStroke(part, onCanvas, blend);
      if (dot) {
        yield dot;
        continue;
      }
      const laid = {
        matrix: placePart(part, onCanvas),
        opacity,
        blend,
        ...(clipped && { clip: { matrix: onCanvas, box } }),
      };
      const stroke = this.#partStroke(content, { laid, size, resolution });
      if (stroke) yield stroke;
    }
  }

  #partStroke(content: LayerPart['content'], spot: Spot): Stroke | undefined {
    try {
      return content.kind === 'painted' ? paintedStroke(content, spot) : this.#liveStroke(content, spot);
    } catch {
      return { kind: 'fill', color: FAILED, size: spot.size, ...spot.laid };
    }
  }

  #liveStroke({ layerId, placeholder, fit, filters, lean, source }: Live, spot: Spot): Stroke | undefined {
    const { laid, size: box, resolution } = spot;
    const found = this.#findPicture(layerId);
    if (!found) return placeholder ? paintedStroke(placeholder, spot) : undefined;
    if (source.type === 'video' && source.poster && !hasPicture(found)) {
      return paintedStroke(posterOf(source.poster, lean), spot);
    }
    const place = fitRect(sizeOf(found), box, fit);
    // A video that is still loading shows nothing, as on the stage.
    if (!place) return undefined;
    const [a, b, c, d] = laid.matrix;
    return {
      kind: 'frame',
      image: found,
      place,
      // A canvas blurs by its own pixels, however large the layer is drawn.
      filter: filterText(filters, Math.sqrt(Math.abs(a * d - b * c))),
      ...laid,
      ...(lean ? { leaning: { lean, box, resolution } } : { clip: { matrix: laid.matrix, box } }),
    };
  }
}

const posterOf = (address: string, lean: Live['lean']): Painted => ({
  kind: 'painted',
  look: { kind: 'image', source: address, fit: 'cover', mask: 'none', cutOut: false },
  filters: [],
  lean,
});

function paintedStroke(painted: Painted, { laid, size, resolution }: Spot): Stroke {
  const { look, finish } = painted;
  return { kind: 'tile', ...tilesOf(painted, size, resolution), finish, isSmooth: needsSmoothing(look, size), ...laid };
}

/** On a small picture a spark is a dot, which takes a tenth of the time of a tile. */
function dotStroke(
  { content, size, x, y, scale, opacity }: LayerPart,
  [a, b, c, d, e, f]: Matrix,
  blend: Laid['blend'],
): Stroke | undefined {
  if (content.kind !== 'painted' || content.look.kind !== 'light') return undefined;
  const side = scale * Math.sqrt(Math.abs(a * d - b * c) * size.width * size.height);
  if (side > LARGEST_DOT) return undefined;
  const matrix = [side, 0, 0, side, a * x + c * y + e - side / 2, b * x + d * y + f - side / 2] as const;
  return { kind: 'fill', color: content.look.color, size: ONE_PIXEL, matrix, opacity: opacity * SPARK_FILLS, blend };
}

function glassStroke(glass: Glass, [a, b, c, d, e, f]: Matrix): Stroke {
  const outline = glassOutline(glass).map(([x, y]) => [a * x + c * y + e, b * x + d * y + f] as const);
  return { kind: 'glass', outline, radius: glass.radius * Math.hypot(c, d), opacity: glass.opacity };
}

const upright = (scale: number): Laid => ({ matrix: [scale, 0, 0, scale, 0, 0], opacity: 1, blend: 'normal' });

const scaled = ([a, b, c, d, e, f]: Matrix, by: number): Matrix => [a * by, b * by, c * by, d * by, e * by, f * by];
