import { keep } from '../../../shared/keep.ts';
import { colorTreatment } from '../../video/engine/color-treatment.ts';
import { paintBackdrop } from '../looks/backdrop.ts';
import type { Brush } from '../looks/brush.ts';
import { imageCache } from '../looks/images.ts';
import { drawLeaning, leaningBounds } from '../looks/leaning.ts';
import { paintTextSlide } from '../looks/text-slide.ts';
import { paintTile, tileResolution } from '../looks/tile.ts';
import type { LivePicture } from '../media/live-pictures.ts';
import { fitRect, type Size } from '../model/layer-media.ts';
import { filterText } from '../scene/filter.ts';
import type { Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import type { Live, Painted, SceneLayer } from '../scene/scene-layer.ts';
import { paintGlass } from './glass.ts';
import { Tiles } from './tiles.ts';

type FindPicture = (layerId: string) => LivePicture | undefined;

/** Where a part of a layer is painted, and under which name its tile is kept. */
type Spot = {
  readonly key: string;
  readonly size: Size;
  readonly resolution: number;
  readonly grade: SceneLayer['grade'];
};

/** Paints what the audience sees into a canvas of any size: for the stream and for small pictures. */
export class PicturePainter {
  readonly #tiles = new Tiles();
  readonly #findPicture: FindPicture;
  #picture: Picture = [];

  constructor(findPicture: FindPicture) {
    this.#findPicture = findPicture;
  }

  paint(context: CanvasRenderingContext2D, picture: Picture, behind = '#000000'): void {
    // What is the same as in the last frame keeps its identity, and with it its tile.
    this.#picture = keep(this.#picture, picture);
    const scale = context.canvas.width / whole.width;
    if (scale === 0) return;
    context.reset();
    context.fillStyle = this.#picture[0]?.kind === 'dark' ? '#05070b' : behind;
    context.fillRect(0, 0, context.canvas.width, context.canvas.height);
    context.scale(scale, scale);
    for (const part of this.#picture) {
      switch (part.kind) {
        case 'dark':
          break;
        case 'backdrop':
          this.#placeWhole(context, 'backdrop', part, scale, (brush) => paintBackdrop(brush, part));
          break;
        case 'text':
          this.#placeWhole(context, 'text', part, scale, (brush) => {
            brush.scale(scale, scale);
            paintTextSlide(brush, part);
          });
          break;
        case 'layer':
          this.#paintLayer(context, part, scale);
      }
    }
    this.#tiles.endFrame();
  }

  /** Something as large as the picture. */
  #placeWhole(brush: Brush, key: string, content: unknown, scale: number, paint: (brush: Brush) => void): void {
    const { canvas } = this.#tiles.take(key, content, scale, (sheet) => {
      sheet.width = whole.width * scale;
      sheet.height = whole.height * scale;
      paint(contextOf(sheet));
      return { x: 0, y: 0, ...whole };
    });
    brush.drawImage(canvas, 0, 0, whole.width, whole.height);
  }

  #paintLayer(context: CanvasRenderingContext2D, layer: SceneLayer, scale: number): void {
    const { id, box, matrix, blend, glass, parts } = layer;
    const resolution = tileResolution(matrix, box, scale);
    context.save();
    context.transform(...matrix);
    if (glass) paintGlass(context, glass);
    context.globalCompositeOperation = blend === 'normal' ? 'source-over' : blend;
    for (const part of parts) {
      if (part.opacity <= 0) continue;
      const { content, size } = part;
      context.save();
      if (part.clipped) clipTo(context, box);
      context.globalAlpha = part.opacity;
      context.translate(part.x, part.y);
      context.rotate((part.turn * Math.PI) / 180);
      context.scale(part.scale, part.scale);
      context.translate(-size.width / 2, -size.height / 2);
      const isLight = content.kind === 'painted' && content.look.kind === 'light';
      const spot = {
        key: `${id} ${part.key} ${size.width} ${size.height}`,
        size,
        resolution,
        grade: isLight ? null : layer.grade,
      };
      try {
        if (content.kind === 'painted') this.#placePainted(context, spot, content);
        else this.#placeLive(context, spot, content, scale);
      } catch {
        // A frame that can't be drawn costs its own layer, not those over it.
        context.fillStyle = '#111722';
        context.fillRect(0, 0, size.width, size.height);
      }
      context.restore();
    }
    context.restore();
  }

  #placePainted(brush: Brush, { key, size, resolution, grade }: Spot, painted: Painted): void {
    const { canvas, place } = this.#tiles.take(key, painted, resolution, (sheet) =>
      paintTile(sheet, painted, size, resolution, imageCache.find),
    );
    brush.imageSmoothingEnabled = painted.look.kind !== 'ground';
    brush.drawImage(graded(canvas, grade), place.x, place.y, place.width, place.height);
  }

  #placeLive(brush: Brush, spot: Spot, live: Live, scale: number): void {
    const { size, resolution } = spot;
    const found = this.#findPicture(live.layerId);
    if (!found && live.placeholder) this.#placePainted(brush, spot, live.placeholder);
    // A video that is still loading shows nothing, as on the stage.
    const rect = found && fitRect(sizeOf(found), size, live.fit);
    if (!found || !rect) return;
    const image = graded(found, spot.grade);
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
