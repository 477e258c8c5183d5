import { keep } from '../../../shared/keep.ts';
import { paintBackdrop } from '../looks/backdrop.ts';
import { facesLoaded } from '../looks/faces.ts';
import { imageCache } from '../looks/images.ts';
import { paintTextSlide } from '../looks/text-slide.ts';
import { paintTile, tileReach, tileResolution } from '../looks/tile.ts';
import type { LivePicture } from '../media/live-pictures.ts';
import { fitRect, type Size } from '../model/layer-media.ts';
import { filterText } from '../scene/filter.ts';
import { isFlat, type Matrix, pointOn, within } from '../scene/matrix.ts';
import type { Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import type { LayerPart, Live, Painted, SceneLayer } from '../scene/scene-layer.ts';
import { drawLeaning } from './leaning.ts';

/** Something that was painted once and is only placed with each frame. */
type Tile = {
  readonly content: unknown;
  readonly resolution: number;
  readonly arrivals: number;
  readonly canvas: OffscreenCanvas;
  leaning?: { readonly matrix: Matrix; readonly context: OffscreenCanvasRenderingContext2D };
  isUsed: boolean;
};

type FindPicture = (layerId: string) => LivePicture | undefined;

/** Paints what the audience sees into a canvas of any size: for the stream and for small pictures. */
export class PicturePainter {
  readonly #tiles = new Map<string, Tile>();
  readonly #findPicture: FindPicture;
  #picture: Picture = [];

  constructor(findPicture: FindPicture) {
    this.#findPicture = findPicture;
  }

  paint(context: CanvasRenderingContext2D, picture: Picture): void {
    // What is the same as in the last frame keeps its identity, and with it its tile.
    this.#picture = keep(this.#picture, picture);
    const { width, height } = context.canvas;
    const scale = width / whole.width;
    context.reset();
    context.fillStyle = this.#picture[0]?.kind === 'dark' ? '#05070b' : '#000000';
    context.fillRect(0, 0, width, height);
    for (const part of this.#picture) {
      switch (part.kind) {
        case 'dark':
          break;
        case 'backdrop':
          context.drawImage(this.#tile('backdrop', part, scale, (tile) => paintBackdrop(tile, part)).canvas, 0, 0);
          break;
        case 'text':
          context.drawImage(this.#tile('text', part, scale, (tile) => paintTextSlide(tile, part)).canvas, 0, 0);
          break;
        case 'layer':
          this.#paintLayer(context, part, scale);
      }
    }
    for (const [key, tile] of this.#tiles) {
      if (!tile.isUsed) this.#tiles.delete(key);
      tile.isUsed = false;
    }
  }

  #paintLayer(context: CanvasRenderingContext2D, layer: SceneLayer, scale: number): void {
    const resolution = tileResolution(layer.matrix, layer.box, scale);
    for (const part of layer.parts) {
      if (part.opacity <= 0) continue;
      context.save();
      if (part.clipped) clipToBox(context, layer, scale);
      context.globalAlpha = part.opacity;
      context.globalCompositeOperation =
        layer.blend === 'normal' ? 'source-over' : (layer.blend as GlobalCompositeOperation);
      const key = `${layer.id} ${part.key}`;
      if (part.content.kind === 'painted')
        this.#placeTile(context, key, part, part.content, layer.matrix, resolution, scale);
      else this.#placeLive(context, key, part, part.content, layer.matrix, resolution, scale);
      context.restore();
    }
  }

  #placeTile(
    context: CanvasRenderingContext2D,
    key: string,
    part: LayerPart,
    painted: Painted,
    layerMatrix: Matrix,
    resolution: number,
    scale: number,
  ): void {
    const tile = this.#layerTile(key, painted, part.size, resolution);
    const reach = tileReach(painted);
    const size = { width: part.size.width + 2 * reach, height: part.size.height + 2 * reach };
    context.filter = filterText(part.filters, scale);
    const matrix = within(layerMatrix, size, part);
    if (isFlat(matrix)) {
      place(context, matrix, scale);
      context.drawImage(tile.canvas, 0, 0, size.width, size.height);
      return;
    }
    const before = tile.leaning;
    const leaning = { matrix, context: before?.context ?? layerCanvas(context.canvas) };
    if (before?.matrix.join() !== matrix.join()) drawLeaning(leaning.context, tile.canvas, size, matrix, scale);
    tile.leaning = leaning;
    context.drawImage(leaning.context.canvas, 0, 0);
  }

  #placeLive(
    context: CanvasRenderingContext2D,
    key: string,
    part: LayerPart,
    live: Live,
    layerMatrix: Matrix,
    resolution: number,
    scale: number,
  ): void {
    const image = this.#findPicture(live.layerId);
    const source = image && sizeOf(image);
    const rect = source && fitRect(source, part.size, live.fit);
    if (!image || !rect) {
      if (live.placeholder) this.#placeTile(context, key, part, live.placeholder, layerMatrix, resolution, scale);
      return;
    }
    context.filter = filterText([...live.filters, ...part.filters], scale);
    const matrix = within(layerMatrix, part.size, part);
    const draw = (brush: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D): void => {
      brush.beginPath();
      brush.rect(0, 0, part.size.width, part.size.height);
      brush.clip();
      brush.drawImage(image, rect.x, rect.y, rect.width, rect.height);
    };
    if (isFlat(matrix)) {
      place(context, matrix, scale);
      draw(context);
      return;
    }
    const upright = new OffscreenCanvas(part.size.width * scale, part.size.height * scale).getContext('2d');
    if (!upright) return;
    upright.scale(scale, scale);
    draw(upright);
    const leaning = layerCanvas(context.canvas);
    drawLeaning(leaning, upright.canvas, part.size, matrix, scale);
    context.drawImage(leaning.canvas, 0, 0);
  }

  #layerTile(key: string, painted: Painted, size: Size, resolution: number): Tile {
    return (
      this.#known(key, painted, resolution) ??
      this.#keep(key, painted, resolution, (canvas) => paintTile(canvas, painted, size, resolution, imageCache.find))
    );
  }

  /** A tile as large as the picture. */
  #tile(key: string, content: unknown, scale: number, paint: (brush: OffscreenCanvasRenderingContext2D) => void): Tile {
    return (
      this.#known(key, content, scale) ??
      this.#keep(key, content, scale, (canvas) => {
        canvas.width = whole.width * scale;
        canvas.height = whole.height * scale;
        const brush = canvas.getContext('2d');
        if (!brush) return;
        if (key === 'text') brush.scale(scale, scale);
        paint(brush);
      })
    );
  }

  #known(key: string, content: unknown, resolution: number): Tile | undefined {
    const tile = this.#tiles.get(key);
    if (!tile || tile.content !== content || tile.resolution !== resolution || tile.arrivals !== arrivals())
      return undefined;
    tile.isUsed = true;
    return tile;
  }

  #keep(key: string, content: unknown, resolution: number, paint: (canvas: OffscreenCanvas) => void): Tile {
    const canvas = new OffscreenCanvas(1, 1);
    paint(canvas);
    const tile: Tile = { content, resolution, arrivals: arrivals(), canvas, isUsed: true };
    this.#tiles.set(key, tile);
    return tile;
  }
}

/** Faces and images that have come: what was painted without them is painted again. */
const arrivals = (): number => facesLoaded() + imageCache.arrived();

function layerCanvas({ width, height }: Size): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  return context;
}

function sizeOf(image: LivePicture): Size {
  return image instanceof HTMLVideoElement ? { width: image.videoWidth, height: image.videoHeight } : image;
}

function place(context: CanvasRenderingContext2D, [a, b, c, d, e, f]: Matrix, scale: number): void {
  context.setTransform(a * scale, d * scale, b * scale, e * scale, c * scale, f * scale);
}

function clipToBox(context: CanvasRenderingContext2D, { matrix, box }: SceneLayer, scale: number): void {
  context.beginPath();
  for (const [x, y] of [
    [0, 0],
    [box.width, 0],
    [box.width, box.height],
    [0, box.height],
  ] as const) {
    const [right, down] = pointOn(matrix, x, y);
    context.lineTo(right * scale, down * scale);
  }
  context.clip();
}
