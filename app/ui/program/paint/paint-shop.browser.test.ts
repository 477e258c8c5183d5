/*
 * Sends pictures through a shop with real workers and reads the canvas back, to see that they look
 * as if the page had painted them and that the page steps in where a worker can't. `openShop`
 * spies on the easel: `receive` means a picture from a worker, `paint` one by the page. Until a
 * worker is ready the page paints everything, so tests about workers first wait with
 * `untilWorkerPaints`. The last two tests need no worker and drive an easel and the tile loans
 * directly.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { composed, glassScenes, ground, kinds, sample } from '../gallery/scenes.ts';
import { loadFaces } from '../looks/faces.ts';
import { cleared, newCanvas } from '../looks/sheet.ts';
import type { Tile } from '../looks/tile.ts';
import { framesOf } from '../media/frames.ts';
import type { ProgramState } from '../model/program-state.ts';
import { pictureOf } from '../scene/picture.ts';
import { Easel, type Wanted } from './easel.ts';
import { PaintShop } from './paint-shop.ts';
import { PicturePainter } from './picture-painter.ts';
import type { Laid, Stroke } from './stroke.ts';
import { type Loan, TileLoans } from './tile-loans.ts';

const size = { width: 480, height: 270 };
const laid: Laid = { matrix: [1, 0, 0, 1, 0, 0], opacity: 1, blend: 'normal' };

/** A picture of one red, with more over it. */
const red = (value: number, ...more: Stroke[]): Wanted => ({
  ...size,
  strokes: () => [{ kind: 'fill', color: `rgb(${value} 0 0)`, size, ...laid }, ...more],
});

/**
 * The place stays one unit whatever the side, so tiles differ only in their bitmaps.
 */
function tileOfSide(side: number): Tile {
  const image = cleared(newCanvas(), side, side).canvas.transferToImageBitmap();
  return { image, place: { x: 0, y: 0, width: 1, height: 1 } };
}

const placing = (tile: Tile): Stroke => ({ kind: 'tile', tile, isSmooth: false, ...laid });

/** A shop with one canvas. `address` stands in for that of the workers' script. */
function openShop(address?: string) {
  const workers: Worker[] = [];
  // The shop looks up `Worker` when it hires, so the stub has to stand before the first `show`. It
  // records each worker and can send it to another script.
  class KnownWorker extends Worker {
    constructor(own: string | URL, options?: WorkerOptions) {
      super(address ?? own, options);
      workers.push(this);
    }
  }
  vi.stubGlobal('Worker', KnownWorker);
  const canvas = document.createElement('canvas');
  // With 8 processors the shop may hire up to 4 workers, whatever the computer has that runs the
  // test.
  const [shop, easel] = [new PaintShop(8), new Easel(canvas, framesOf(window))];
  onTestFinished(() => {
    // This is the only easel, so closing it also ends the workers.
    shop.close(easel);
    vi.unstubAllGlobals();
  });
  const [paintedHere, received] = [vi.spyOn(easel, 'paint'), vi.spyOn(easel, 'receive')];
  const show = (wanted: Wanted): void => shop.show(easel, wanted);
  // Four values for each pixel, row by row: `pixels()[0]` is the red of the top left corner, the
  // number given to `red`.
  const pixels = () => canvas.getContext('2d')?.getImageData(0, 0, size.width, size.height).data ?? [];
  const untilWorkerPaints = async (): Promise<void> => {
    // The first `show` hires a worker. Showing again with each frame gives the shop something to
    // hand out once that worker has loaded.
    while (received.mock.calls.length === 0) {
      show(red(1));
      await new Promise(requestAnimationFrame);
    }
    // Forgets what the page painted while no worker was ready, so that later checks count only
    // what follows.
    paintedHere.mockClear();
  };
  return { show, pixels, workers, paintedHere, untilWorkerPaints };
}

const camera = Object.assign(document.createElement('canvas'), { width: 64, height: 36 });
const lens = camera.getContext('2d');
// Leaves a clear border, 8 pixels at the sides and 4 above and below, so that the picture has
// edges inside its frame.
if (lens) Object.assign(lens, { fillStyle: '#30c080' }).fillRect(8, 4, 48, 28);

const playing = { playing: true, position: 0, startedAt: 0 };

/**
 * Two keyframes for each parameter: 0 at time 0 and 30 at time 10.
 */
const away = (['rotateY', 'layerBlur'] as const).flatMap((parameter) =>
  [0, 10].map((time) => ({ id: `${parameter} ${time}`, parameter, time, value: 3 * time })),
);

test.each<[string, ProgramState]>([
  [
    'sparks, a fade and a blend',
    composed([ground(), { ...kinds.element, motion: 'fade', layerBlend: 'screen' }], playing),
  ],
  [
    'a title that comes out of a blur',
    composed([ground(), { ...kinds['animated-title'], motion: 'blur-in' }], playing),
  ],
  ['a title that turns away and blurs', composed([ground(), { ...kinds['animated-title'], keyframes: away }], playing)],
  ['a camera that leans', composed([ground(), sample('video-feed', { depth: 60, effect: 'sepia', rotate: 10 })])],
  ...glassScenes.slice(0, 1).map(({ name, program }): [string, ProgramState] => [name, program]),
])('a worker paints %s as the page does', async (_, program) => {
  await loadFaces();
  const { show, pixels, paintedHere, untilWorkerPaints } = openShop();
  await untilWorkerPaints();
  // One painter makes the strokes for both sides, so a difference can only come from how they are
  // painted.
  const painter = new PicturePainter(() => camera);
  const page = cleared(newCanvas(), size.width, size.height);
  for (const now of [700, 1500]) {
    const picture = pictureOf(program, { now, shownSince: 0 });
    const differing = (): number => {
      // Each time: an image in it may only just have come.
      show({ ...size, strokes: () => painter.strokes(picture, size) });
      painter.paint(page, picture);
      const wanted = page.getImageData(0, 0, size.width, size.height).data;
      // Counts the channel values that are more than 2 apart: 100 and 102 pass as equal, 100 and
      // 103 don't.
      return [...pixels()].filter((value, at) => Math.abs(value - (wanted[at] ?? 0)) > 2).length;
    };
    // The worker answers later than `show` returns, so the first looks may still find the picture
    // before.
    await expect.poll(differing).toBe(0);
  }
  // Without this the test would also pass if the page had painted both sides.
  expect(paintedHere).not.toHaveBeenCalled();
});

test('the first picture stands at once, and of a burst the last one stays', async () => {
  const { show, pixels, paintedHere, untilWorkerPaints } = openShop();
  show(red(7));
  // Read without waiting: with no worker ready, `show` paints before it returns.
  expect(pixels()[0]).toBe(7);
  await untilWorkerPaints();
  // No reply can come in during this loop. A picture that finds no free worker is replaced by the
  // next, and a later reply makes the shop hand out the last one wanted.
  for (let value = 100; value <= 200; value += 1) show(red(value));
  await expect.poll(() => pixels()[0]).toBe(200);
  expect(paintedHere).not.toHaveBeenCalled();
});

test("the page paints on when the workers' script doesn't come, and asks for it only once", async () => {
  const { show, pixels, workers } = openShop('/missing-worker.js');
  show(red(1));
  // The shop set its own error handler while hiring, so it runs before this listener, and the
  // fault is dealt with when the wait ends.
  await new Promise((resolve) => workers[0]?.addEventListener('error', resolve));
  show(red(2));
  // The failed hand stays in the shop's list and is never ready again, which keeps it from hiring
  // another.
  expect([pixels()[0], workers.length]).toEqual([2, 1]);
});

test('the page paints the picture that a worker fails at', async () => {
  const { show, pixels, untilWorkerPaints } = openShop();
  await untilWorkerPaints();
  let asked = 0;
  const broken = { kind: 'fill' } as Stroke;
  // The first to ask gets the broken stroke, for the worker. When the page takes the picture over
  // it asks again, and gets a red of 9.
  show({ ...size, strokes: () => (asked++ === 0 ? [broken] : red(9).strokes()) });
  await expect.poll(() => pixels()[0]).toBe(9);
});

test("the page paints a frame that can't be handed on, and the workers go on afterwards", async () => {
  const { show, pixels, paintedHere, untilWorkerPaints } = openShop();
  await untilWorkerPaints();
  // A video element without a source can't become a `VideoFrame`, so the shop fails before it
  // posts anything and paints on the page. The red beneath still shows.
  show(red(5, { kind: 'frame', image: document.createElement('video'), place: { x: 0, y: 0, ...size }, ...laid }));
  await expect.poll(() => pixels()[0]).toBe(5);
  show(red(6));
  await expect.poll(() => pixels()[0]).toBe(6);
  // Once for the frame; the red of 6 came from a worker.
  expect(paintedHere).toHaveBeenCalledOnce();
});

test('an easel shows one picture with each frame, and never an older one after a newer', () => {
  const listeners = new Set<(now: number) => void>();
  const canvas = document.createElement('canvas');
  // Frames come only when the test calls the listeners, so it decides what arrives between two of
  // them.
  const easel = new Easel(canvas, {
    listen(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  });
  // Each is told by its width.
  const begun = [1, 2, 3, 4].map((width) => ({ width, picture: easel.begin(red(0)) }));
  const arrive = (...widths: number[]): void => {
    for (const wanted of widths) {
      for (const { width, picture } of begun) if (width === wanted) easel.receive(picture, tileOfSide(width).image);
    }
  };
  const frame = (): number => {
    for (const listener of listeners) listener(0);
    return canvas.width;
  };
  arrive(3, 2);
  // Picture 3 came first, but both were there before the frame: 2 is shown, and 3 waits for the
  // next.
  expect([frame(), frame()]).toEqual([2, 3]);
  arrive(1, 4);
  // Picture 1 is older than the 3 on show and is dropped. After 4 nothing is left, so the canvas
  // stays.
  expect([frame(), frame()]).toEqual([4, 4]);
  expect(listeners.size).toBe(0);
});

test('a tile is copied to a worker once, and recalled when newer ones have taken its room', () => {
  const loans = new TileLoans();
  const lend = (...tiles: Tile[]) => {
    const send = vi.fn<(loan: Loan) => void>();
    loans.lend(tiles.map(placing), send);
    // If nothing was sent, `recalled` is undefined and the comparison fails.
    const { lent = [], recalled } = send.mock.lastCall?.[0] ?? {};
    return { lent: lent.map(([name]) => name), recalled };
  };
  const [a, b, c] = [tileOfSide(1600), tileOfSide(1600), tileOfSide(1600)];
  expect(lend(a, a)).toEqual({ lent: [1], recalled: [] });
  expect(lend(a, b)).toEqual({ lent: [2], recalled: [] });
  expect(lend(b)).toEqual({ lent: [], recalled: [] });
  // A loan whose sending fails doesn't count: `c` is lent again below. Its name 3 is used up,
  // hence the 4.
  expect(() => loans.lend([placing(c)], () => expect.unreachable())).toThrow();
  expect(lend(c)).toEqual({ lent: [4], recalled: [1] });
  // `a` comes back under a new name. Nothing is recalled, though room was short before, as this
  // picture needs all three.
  expect(lend(a, b, c)).toEqual({ lent: [5], recalled: [] });
});
