/*
 * Checks tiles in a real browser, on canvases whose pixels are read back. The filters as drawn
 * here are held against the canvas's own filter. The tile store is then asked for looks again and
 * again, to see when it hands out the same tile and when it paints a new one. The image cache and
 * the tile store live for the whole module, so what one test puts there is still there for the
 * next.
 */
import { expect, test } from 'vitest';
import { type Filter, filterText } from '../model/filter.ts';
import { effectFilters } from '../scene/effects.ts';
import type { Painted } from '../scene/scene-layer.ts';
import { drawFiltered } from './filtered.ts';
import { imageCache } from './images.ts';
import { begin, drawSheet, newCanvas, type Sheet } from './sheet.ts';
import { tileOf } from './tile-store.ts';

const size = { width: 400, height: 300 };
const sheet = (): Sheet => begin(newCanvas(), { x: 0, y: 0, ...size }, 1);

/** As it is seen over a grey, on which both light and shadow show. */
function seen({ brush }: Sheet): Uint8ClampedArray {
  // A sheet may still have the filter it was drawn with, and the grey must not go through it. The
  // grey goes behind the drawing and stays in the sheet, so a sheet is read once, at the end.
  brush.filter = 'none';
  brush.globalCompositeOperation = 'destination-over';
  brush.fillStyle = '#707070';
  brush.fillRect(0, 0, size.width, size.height);
  return brush.getImageData(0, 0, size.width, size.height).data;
}

test.each<[string, readonly Filter[]]>([
  ['neon', effectFilters('neon', '#f6c85f')],
  ['a glow that throws a shadow', [...effectFilters('glow', '#70a7ff'), ['drop-shadow', 0, 36, 20, '#000000']]],
  ['a glow that is dimmed', [...effectFilters('glow', '#70a7ff'), ['brightness', 0.5]]],
  ['an embossed shadow', [...effectFilters('emboss', '#ffffff'), ...effectFilters('shadow', '#ffffff')]],
])('%s looks as the browser would paint it at full size', (_, filters) => {
  const [plain, ours, theirs] = [sheet(), sheet(), sheet()];
  plain.brush.fillStyle = '#f6c85f';
  plain.brush.fillRect(140, 100, 120, 70);
  drawFiltered(ours, plain, filters);
  theirs.brush.filter = filterText(filters);
  drawSheet(theirs.brush, plain);
  const wanted = seen(theirs);
  // The widest gap in any channel of any pixel, out of 255: a mean would hide a small spot that is
  // quite wrong.
  const farthest = seen(ours).reduce((most, value, at) => Math.max(most, Math.abs(value - (wanted[at] ?? 0))), 0);
  expect(farthest).toBeLessThan(12);
});

const painted = (look: Painted['look']): Painted => ({ kind: 'painted', look, filters: [], lean: null });

test('equal looks share a tile, and an image that comes is painted only where it was missed', async () => {
  const source = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="4" height="3"><path d="M0 0h4v3H0z"/></svg>`;
  const photo = painted({ kind: 'image', source, fit: 'cover', mask: 'none', cutOut: false });
  const spark = () => tileOf(painted({ kind: 'light', light: 'disc', color: '#ffffff', isSoft: false }), size, 1);
  const first = spark();
  // The image has only been asked for, so the sheet is clear, and a clear sheet is cut to a single
  // pixel.
  expect(tileOf(photo, size, 1).image.width).toBe(1);
  await new Promise<void>((resolve) => imageCache.onArrival(resolve));
  // The same `photo` object is found by identity, but its tile missed an image that is now there,
  // so it is painted anew. An image of 4 x 3 covers the box of 400 x 300 without a gap.
  expect(tileOf(photo, size, 1).image.width).toBe(size.width);
  // Each call makes a new object, so this tile is found by its content.
  expect(spark()).toBe(first);
});

test('a drawing with a soft shadow is refused, and said to be', async () => {
  const source = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"><path style="filter:blur(9px)" d="M0 0h4v3H0z"/></svg>`;
  imageCache.find(source);
  await expect.poll(imageCache.refused.get).toEqual([source]);
  expect(imageCache.find(source)).toBeUndefined();
});

test('tiles that nobody asks for any more make room', () => {
  const whole = { width: 1920, height: 1080 };
  const ground = (step: number) =>
    tileOf(painted({ kind: 'ground', style: 'solid', color: '#70a7ff', strength: step / 20 }), whole, 1);
  // One picture of 1920 x 1080 counts for 2,073,600 pixels, so twelve fit into the 25,000,000 that
  // are kept, and sixteen grounds don't.
  const [forgotten, wanted] = [ground(1), ground(2)];
  for (let step = 3; step <= 16; step += 1) {
    ground(step);
    // Asking with a new object gets past the search by identity and puts the tile last in the
    // queue. That is why the second ground outlives the first, which nobody asks for in the loop.
    expect(ground(2)).toBe(wanted);
  }
  expect(ground(1)).not.toBe(forgotten);
});
