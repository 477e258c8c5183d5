import { keep } from '../../../shared/keep.ts';
import { paintBackdrop } from '../looks/backdrop.ts';
import type { Brush } from '../looks/brush.ts';
import { imageCache } from '../looks/images.ts';
import { drawLeaning, leanReach } from '../looks/leaning.ts';
import { paintTextSlide } from '../looks/text-slide.ts';
import { paintTile, tileResolution } from '../looks/tile.ts';
import type { LivePicture } from '../media/live-pictures.ts';
import { fitRect, type Size } from '../model/layer-media.ts';
import { filterText } from '../scene/filter.ts';
import type { Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import type { LayerPart, Live, Painted, SceneLayer } from '../scene/scene-layer.ts';
import { Tiles } from './tiles.ts';

type FindPicture = (layerId: string) => LivePicture | undefined;

/** Paints what the audience sees into a canvas of any size: for the stream and for small pictures. */
export class PicturePainter {
  readonly #tiles = new Tiles();
  readonly #findPicture: FindPicture;
  #picture: Picture = [];

  constructor(findPicture: FindPicture) {
    this.#findPicture = findPicture;
  }

  paint(context: CanvasRenderingContext2D, picture: Picture): void {
    // What is the same as in the last frame keeps its identity, and with it its tile.
    this.#picture = keep(this.#picture, picture);
    const scale = context.canvas.width / whole.width;
    context.reset();
    context.fillStyle = this.#picture[0]?.kind === 'dark' ? '#05070b' : '#000000';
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

  #paintLayer(context: CanvasRenderingContext2D, { id, box, matrix, blend, parts }: SceneLayer, scale: number): void {
    const resolution = tileResolution(matrix, box, scale);
    context.save();
    context.transform(...matrix);
    context.globalCompositeOperation = blend === 'normal' ? 'source-over' : blend;
    for (const part of parts) {
      if (part.opacity <= 0) continue;
      context.save();
      if (part.clipped) clipTo(context, box);
      context.globalAlpha = part.opacity;
      context.translate(part.x, part.y);
      context.rotate((part.turn * Math.PI) / 180);
      context.scale(part.scale, part.scale);
      context.translate(-part.size.width / 2, -part.size.height / 2);
      const key = `${id} ${part.key}`;
      if (part.content.kind === 'painted') this.#placePainted(context, key, part.content, part.size, resolution);
      else this.#placeLive(context, key, part, part.content, resolution, scale);
      context.restore();
    }
    context.restore();
  }

  #placePainted(brush: Brush, key: string, painted: Painted, size: Size, resolution: number): void {
    const { canvas, place } = this.#tiles.take(key, painted, resolution, (sheet) =>
      paintTile(sheet, painted, size, resolution, imageCache.find),
    );
    brush.imageSmoothingEnabled = painted.look.kind !== 'ground';
    brush.drawImage(canvas, place.x, place.y, place.width, place.height);
  }

  #placeLive(brush: Brush, key: string, { size }: LayerPart, live: Live, resolution: number, scale: number): void {
    const image = this.#findPicture(live.layerId);
    const rect = image && fitRect(sizeOf(image), size, live.fit);
    if (!image || !rect) {
      if (live.placeholder) this.#placePainted(brush, key, live.placeholder, size, resolution);
      return;
    }
    brush.filter = filterText(live.filters, scale);
    if (!live.lean) {
      clipTo(brush, size);
      brush.drawImage(image, rect.x, rect.y, rect.width, rect.height);
      return;
    }
    const upright = contextOf(new OffscreenCanvas(size.width * resolution, size.height * resolution));
    upright.scale(resolution, resolution);
    upright.drawImage(image, rect.x, rect.y, rect.width, rect.height);
    const reach = Math.ceil(leanReach(live.lean, size));
    const [width, height] = [size.width + 2 * reach, size.height + 2 * reach];
    const leaning = contextOf(new OffscreenCanvas(width * resolution, height * resolution));
    leaning.scale(resolution, resolution);
    leaning.translate(reach, reach);
    drawLeaning(leaning, upright.canvas, size, live.lean, 0);
    brush.drawImage(leaning.canvas, -reach, -reach, width, height);
  }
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
