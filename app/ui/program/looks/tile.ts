import { filterReach } from '../model/filter.ts';
import { grownBy, type Rect, type Size } from '../model/layer-media.ts';
import type { Look } from '../scene/look.ts';
import type { Matrix } from '../scene/matrix.ts';
import type { Painted } from '../scene/scene-layer.ts';
import { BLUR_SPREAD, drawFiltered } from './filtered.ts';
import type { FindImage } from './images.ts';
import { leaningSheet } from './leaning.ts';
import { paintLook } from './paint-look.ts';
import { begin, cleared, drawSheet, MOST_DEAR_PIXELS, MOST_PIXELS, newCanvas, type Sheet } from './sheet.ts';

/** Something that was painted once and is only placed with each frame. */
export type Tile = {
  readonly image: ImageBitmap;
  /** Where it belongs, measured from the corner of its box. */
  readonly place: Rect;
};

/** A canvas holds no more than this each way. */
const LARGEST = 4096;
/** A layer that is larger still is mostly out of the picture. */
const FINEST = 3;
/** The shape of a title and its glow may stand outside its box. */
const TITLE_OVERHANG = 80;
/** No spark is as wide as this. */
const SPARK = 50;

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

/** It lets nothing through, and so costs no blending. */
export const isOpaque = ({ look, fade }: Pick<Painted, 'look' | 'fade'>): boolean => look.kind === 'ground' && !fade;

/** Soft colours need none, and over the whole picture smoothing takes most of the time. A spark or a ripple has edges. */
export function needsSmoothing(look: Look, { width }: Size): boolean {
  if (look.kind === 'light') return width < SPARK || look.light === 'water-effects';
  return look.kind !== 'ground';
}

const [plainSheet, filteredSheet, overview] = [newCanvas(), newCanvas(), newCanvas()];

/**
 * Paints a look with what its filters add to it. It is cut to what is to be seen before anything else is done with it: a
 * line of text is quickly shadowed and placed, the empty box around it isn't.
 */
export function paintTile({ look, filters, lean }: Painted, size: Size, wanted: number, findImage: FindImage): Tile {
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
    drawFiltered(done, plain, filters);
    seen = done.place;
  }
  if (lean) {
    const upright = done;
    done = leaningSheet((brush) => drawSheet(brush, upright), seen, lean, resolution);
    seen = done.place;
  }
  const pixels = (length: number): number => Math.round(length * done.resolution);
  const [width, height] = [Math.max(1, pixels(seen.width)), Math.max(1, pixels(seen.height))];
  const cut = cleared(newCanvas(), width, height, { alpha: !isOpaque({ look }) });
  cut.drawImage(done.brush.canvas, pixels(done.place.x - seen.x), pixels(done.place.y - seen.y));
  return { image: cut.canvas.transferToImageBitmap(), place: seen };
}

/** Pixels that the overview takes as one. */
const CELL = 8;

/** The smallest part with everything that isn't clear, found on a small copy. */
function seenPart({ brush: { canvas: sheet }, place, resolution }: Sheet): Rect {
  const [columns, rows] = [Math.ceil(sheet.width / CELL), Math.ceil(sheet.height / CELL)];
  const context = cleared(overview, columns, rows, { willReadFrequently: true });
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
