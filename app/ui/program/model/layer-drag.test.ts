/*
 * Tests the arithmetic of moving, scaling, turning and resizing layers with the pointer or the
 * arrow keys. The cases share one stage and one centre, so the expected numbers can be worked out
 * by hand.
 */
import { expect, test } from 'vitest';
import { dragRotate, dragScale, dragTimerBox, dragToPercent, nudged } from './layer-drag.ts';
import { starterCompositeLayers } from './starter.ts';
import { defaultTimer } from './timer.ts';

/**
 * Half of 1920 x 1080, away from the window's corner: 9.6 pixels across or 5.4 down make one
 * percent.
 */
const stage = { left: 100, top: 50, width: 960, height: 540 };
/**
 * Serves as a layer's starting place in percent and as the point that pulls and turns are measured
 * from.
 */
const centre = { x: 0, y: 0 };

test('a dragged layer stays under the pointer, wherever the stage goes', () => {
  const start = { x: 300, y: 300 };
  expect(dragToPercent(start, start, stage, stage, { x: 3, y: 4 })).toEqual({ x: 3, y: 4 });
  expect(dragToPercent(start, { x: 396, y: 246 }, stage, stage, centre)).toEqual({
    x: expect.closeTo(10),
    y: expect.closeTo(-10),
  });
  // The stage moves up by 54 pixels under a resting pointer. 54 / 540 makes 10 percent down, which
  // keeps the layer under the pointer.
  const scrolled = { ...stage, top: -4 };
  expect(dragToPercent(start, start, stage, scrolled, centre).y).toBeCloseTo(10);
  expect(dragToPercent(start, { x: 301, y: 300 }, { ...stage, width: 0 }, { ...stage, width: 0 }, centre).x).toBe(100);
});

// The pull starts 40 to the right of the centre. Going on to 60 gives 1 + 20 * 40 / 1600 = 1.5, so
// 150; moving straight down adds nothing. The ends are held at 1 and 1000.
test.each([
  ['further out', { x: 60, y: 0 }, 150],
  ['onto the centre', { x: 0, y: 0 }, 1],
  ['past it', { x: -90, y: 0 }, 1],
  ['across the line', { x: 40, y: 30 }, 100],
  ['far away', { x: 9000, y: 0 }, 1000],
])('a corner pulled %s', (_, now, scale) => expect(dragScale({ x: 40, y: 0 }, now, centre, 100)).toBe(scale));

// 37 / 15 is 2.47 and rounds to 2 steps, 38 / 15 is 2.53 and rounds to 3.
test.each([
  [37, 30],
  [38, 45],
])('a turn by %i degrees in steps gives %i', (turn, rotate) => {
  const now = { x: Math.cos((turn * Math.PI) / 180), y: Math.sin((turn * Math.PI) / 180) };
  expect(dragRotate({ x: 1, y: 0 }, now, centre, 0, true)).toBe(rotate);
  expect(dragRotate({ x: 1, y: 0 }, now, centre, 0, false)).toBeCloseTo(turn);
});

test('the box of a clock grows on both sides of its centre, within its limits', () => {
  const pull = (x: number, y: number) =>
    dragTimerBox(centre, { x, y }, stage, [-1, -1], { rotate: 0, scale: 100 }, defaultTimer());
  // Pulls the upper left corner outwards. 96 of 960 pixels are 10 percent, counted twice as both
  // sides grow: 64 + 20 = 84, and likewise 22 + 20 = 42.
  const larger = pull(-96, -54);
  expect([larger.widthPercent, larger.heightPercent]).toEqual([84, 42]);
  expect(pull(5000, -5000)).toMatchObject({ widthPercent: 1, heightPercent: 400 });
});

test('arrow keys move by pixels of the whole picture', () => {
  const [layer] = starterCompositeLayers;
  expect(nudged({ ...layer, x: 1, y: 1 }, 'ArrowLeft', false)).toEqual({ x: 1 - 100 / 1920, y: 1 });
  // The far step is ten pixels, 1000 / 1080 percent of the height.
  expect(nudged(layer, 'ArrowDown', true)).toEqual({ x: 0, y: 1000 / 1080 });
  expect(nudged(layer, 'a', false)).toBeUndefined();
});
