import type { Rect, Size } from '../model/layer-media.ts';
import { filterReach, filterText } from '../scene/filter.ts';
import type { Matrix } from '../scene/matrix.ts';
import type { Painted } from '../scene/scene-layer.ts';
import type { Brush } from './brush.ts';
import type { FindImage } from './images.ts';
import { drawLeaning, leanReach } from './leaning.ts';
import { paintLook } from './paint-look.ts';

/** A canvas holds no more than this each way. */
const LARGEST = 4096;
/** A layer that is larger still is mostly out of the picture. */
const FINEST = 3;

/**
 * The pixels for each unit of a look, given those of the picture. Steps, so that a motion that zooms a little doesn't
 * paint the tile anew with every frame.
 */
export function tileResolution([a, b, c, d]: Matrix, { width, height }: Size, pictureScale: number): number {
  const scale = Math.max(Math.hypot(a, b), Math.hypot(c, d));
  const step =
    scale > 0.6 ? Math.min(FINEST, Math.ceil(2 * (scale - 0.12)) / 2) : Math.max(0.125, Math.ceil(8 * scale) / 8);
  return Math.min(step * pictureScale, LARGEST / Math.max(width, height));
}

const sheets = [new OffscreenCanvas(1, 1), new OffscreenCanvas(1, 1)] as const;
const overview = new OffscreenCanvas(1, 1);

/**
 * Paints a look with what its filters add to it, and cuts the canvas to what is to be seen: a line of text is quickly
 * placed, the empty box around it isn't. Returns where the canvas belongs, measured from the corner of the box.
 */
export function paintTile(
  canvas: HTMLCanvasElement | OffscreenCanvas,
  { look, filters, lean }: Painted,
  size: Size,
  resolution: number,
  findImage: FindImage,
): Rect {
  const reach = Math.ceil(filterReach(filters) + (lean ? leanReach(lean, size) : 0));
  const width = Math.max(1, Math.ceil((size.width + 2 * reach) * resolution));
  const height = Math.max(1, Math.ceil((size.height + 2 * reach) * resolution));
  let [painted, spare] = sheets;
  const brush = cleared(painted, width, height);
  brush.scale(resolution, resolution);
  brush.translate(reach, reach);
  paintLook(brush, look, size, findImage);

  if (filters.length > 0) {
    const finish = cleared(spare, width, height);
    finish.filter = filterText(filters, resolution);
    finish.drawImage(painted, 0, 0);
    [painted, spare] = [spare, painted];
  }
  if (lean) {
    const leaning = cleared(spare, width, height);
    leaning.scale(resolution, resolution);
    leaning.translate(reach, reach);
    drawLeaning(leaning, painted, size, lean, reach);
    painted = spare;
  }
  const seen = seenPart(painted);
  canvas.width = seen.width;
  canvas.height = seen.height;
  const context = canvas.getContext('2d', { alpha: look.kind !== 'ground' }) as Brush | null;
  context?.drawImage(painted, -seen.x, -seen.y);
  return {
    x: seen.x / resolution - reach,
    y: seen.y / resolution - reach,
    width: seen.width / resolution,
    height: seen.height / resolution,
  };
}

function cleared(sheet: OffscreenCanvas, width: number, height: number): OffscreenCanvasRenderingContext2D {
  sheet.width = width;
  sheet.height = height;
  const context = sheet.getContext('2d', { willReadFrequently: sheet === overview });
  if (!context) throw new Error('This browser has no canvas');
  return context;
}

/** Pixels that the overview takes as one. */
const CELL = 8;

/** The smallest part with everything that isn't clear, found on a small copy. */
function seenPart(sheet: OffscreenCanvas): Rect {
  const [columns, rows] = [Math.ceil(sheet.width / CELL), Math.ceil(sheet.height / CELL)];
  const context = cleared(overview, columns, rows);
  context.imageSmoothingQuality = 'medium';
  context.drawImage(sheet, 0, 0, sheet.width / CELL, sheet.height / CELL);
  const { data } = context.getImageData(0, 0, columns, rows);
  let [left, top, right, bottom] = [columns, rows, 0, 0];
  for (let row = 0; row < rows; row += 1) {
    for (let column = 0; column < columns; column += 1) {
      if (data[4 * (row * columns + column) + 3] === 0) continue;
      left = Math.min(left, column);
      right = Math.max(right, column + 1);
      top = Math.min(top, row);
      bottom = row + 1;
    }
  }
  if (left >= right) return { x: 0, y: 0, width: 1, height: 1 };
  const [x, y] = [Math.max(0, left - 1) * CELL, Math.max(0, top - 1) * CELL];
  return {
    x,
    y,
    width: Math.min(sheet.width, (right + 1) * CELL) - x,
    height: Math.min(sheet.height, (bottom + 1) * CELL) - y,
  };
}
