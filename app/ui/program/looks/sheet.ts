import type { Rect } from '../model/layer-media.ts';
import type { Brush } from './brush.ts';

/** A canvas that holds a part of a box, and is painted in the measures of that box. */
export type Sheet = {
  readonly brush: OffscreenCanvasRenderingContext2D;
  readonly place: Rect;
  readonly resolution: number;
};

/** Pixels: those of the largest screen and a little around them; fewer where shadows or a tilt make each one dear. */
export const [MOST_PIXELS, MOST_DEAR_PIXELS] = [10_000_000, 2_500_000];

const ROUNDING = 0.001;

export const newCanvas = (): OffscreenCanvas => new OffscreenCanvas(1, 1);

/** An empty sheet. While a tile is painted the picture stands still: one of more than `most` pixels is coarser. */
export function begin(canvas: OffscreenCanvas, area: Rect, wanted: number, most = Infinity): Sheet {
  const resolution = Math.min(wanted, Math.sqrt(most / (area.width * area.height)));
  // On whole pixels, so that nothing is smeared from one sheet to the next.
  const [left, top] = [Math.floor(area.x * resolution + ROUNDING), Math.floor(area.y * resolution + ROUNDING)];
  const width = Math.max(1, Math.ceil((area.x + area.width) * resolution - ROUNDING) - left);
  const height = Math.max(1, Math.ceil((area.y + area.height) * resolution - ROUNDING) - top);
  const brush = cleared(canvas, width, height);
  brush.setTransform(resolution, 0, 0, resolution, -left, -top);
  const place = { x: left / resolution, y: top / resolution, width: width / resolution, height: height / resolution };
  return { brush, place, resolution };
}

export function drawSheet(brush: Brush, { brush: { canvas }, place }: Sheet, right = 0, down = 0): void {
  brush.drawImage(canvas, place.x + right, place.y + down, place.width, place.height);
}

export function cleared(
  canvas: OffscreenCanvas,
  width: number,
  height: number,
  settings?: CanvasRenderingContext2DSettings,
): OffscreenCanvasRenderingContext2D {
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d', settings);
  if (!context) throw new Error('This browser has no canvas');
  return context;
}
