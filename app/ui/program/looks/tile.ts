import { grownBy, type Rect, type Size } from '../model/layer-media.ts';
import { filterReach, filterText } from '../scene/filter.ts';
import type { Matrix } from '../scene/matrix.ts';
import type { Painted } from '../scene/scene-layer.ts';
import type { Brush } from './brush.ts';
import type { FindImage } from './images.ts';
import { drawLeaning, leaningBounds } from './leaning.ts';
import { paintLook } from './paint-look.ts';

/** A canvas holds no more than this each way. */
const LARGEST = 4096;
/** A layer that is larger still is mostly out of the picture. */
const FINEST = 3;
/** The shape of a title and its glow may stand outside its box. */
const TITLE_OVERHANG = 80;
/** Pixels: those of the largest screen and a little around them; fewer where shadows or a tilt make each one dear. */
const [MOST_PIXELS, MOST_DEAR_PIXELS] = [10_000_000, 2_500_000];
/** Pixels that a blur has to spread over to look smooth. What is blurred more needs fewer of them. */
const BLUR_SPREAD = 4;
const ROUNDING = 0.001;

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

const [plainSheet, filteredSheet, leaningSheet] = [newSheet(), newSheet(), newSheet()];
const overview = newSheet();

/**
 * Paints a look with what its filters add to it. It is cut to what is to be seen before anything else is done with it: a
 * line of text is quickly shadowed and placed, the empty box around it isn't. Returns where the canvas belongs, measured
 * from the corner of the box.
 */
export function paintTile(
  canvas: HTMLCanvasElement | OffscreenCanvas,
  { look, filters, lean }: Painted,
  size: Size,
  wanted: number,
  findImage: FindImage,
): Rect {
  const blur = Math.max(0, ...filters.map(([name, amount]) => (name === 'blur' ? amount : 0)));
  const resolution = Math.min(wanted, BLUR_SPREAD / blur);
  const box = grownBy({ x: 0, y: 0, ...size }, look.kind === 'title' ? TITLE_OVERHANG : 0);
  const plain = begin(plainSheet, box, resolution, MOST_PIXELS);
  paintLook(plain.brush, look, size, findImage);
  let done: Sheet = plain;
  let seen = seenPart(plain);

  if (filters.length > 0) {
    const reach = filterReach(filters);
    done = begin(filteredSheet, grownBy(seen, reach), resolution, reach > 0 ? MOST_DEAR_PIXELS : MOST_PIXELS);
    done.brush.filter = filterText(filters, done.resolution);
    drawSheet(done.brush, plain);
    seen = done.place;
  }
  if (lean) {
    const upright = done;
    done = begin(leaningSheet, leaningBounds(lean, seen), resolution, MOST_DEAR_PIXELS);
    drawLeaning(done.brush, (brush) => drawSheet(brush, upright), seen, lean);
    seen = done.place;
  }
  canvas.width = Math.round(seen.width * done.resolution);
  canvas.height = Math.round(seen.height * done.resolution);
  const context = canvas.getContext('2d', { alpha: look.kind !== 'ground' }) as Brush | null;
  const [left, top] = [(done.place.x - seen.x) * done.resolution, (done.place.y - seen.y) * done.resolution];
  context?.drawImage(done.brush.canvas, Math.round(left), Math.round(top));
  return seen;
}

/** A canvas that holds a part of a box, and is painted in the measures of that box. */
type Sheet = { readonly brush: OffscreenCanvasRenderingContext2D; readonly place: Rect; readonly resolution: number };

/** While a tile is painted the picture stands still: one that is huge with its shadows is painted coarser. */
function begin(canvas: OffscreenCanvas, area: Rect, wanted: number, most: number): Sheet {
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

function drawSheet(brush: Brush, { brush: { canvas }, place }: Sheet): void {
  brush.drawImage(canvas, place.x, place.y, place.width, place.height);
}

function newSheet(): OffscreenCanvas {
  return new OffscreenCanvas(1, 1);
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
function seenPart({ brush: { canvas: sheet }, place, resolution }: Sheet): Rect {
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
  if (left >= right) return { ...place, width: 1 / resolution, height: 1 / resolution };
  const [x, y] = [Math.max(0, left - 1) * CELL, Math.max(0, top - 1) * CELL];
  return {
    x: place.x + x / resolution,
    y: place.y + y / resolution,
    width: (Math.min(sheet.width, (right + 1) * CELL) - x) / resolution,
    height: (Math.min(sheet.height, (bottom + 1) * CELL) - y) / resolution,
  };
}
