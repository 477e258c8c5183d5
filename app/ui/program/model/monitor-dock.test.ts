/*
 * Pins down how a dock's size is limited by its window, derived from it while nobody has pulled
 * the dock, and changed by a pull.
 */
import { expect, test } from 'vitest';
import { clampMonitorDockSize, defaultMonitorDockSize, fittedDockSize, pulled } from './monitor-dock.ts';

// At a page width of 1000, 280 is kept free and 720 remains; at 700, below the 760 limit, only 32
// is, which leaves 668.
test.each([
  ['the usual size on a wide screen', [840, 330], [1920, 1080], [840, 330]],
  ['a size from a larger screen', [2000, 900], [1000, 600], [720, 300]],
  ['a narrow window', [2000, 330], [700, 900], [668, 330]],
  ['a window narrower than any dock', [840, 330], [250, 900], [280, 330]],
  ['too small to read', [10, 10], [1920, 1080], [360, 320]],
] as const)('%s', (_, [width, height], [pageWidth, pageHeight], [fitWidth, fitHeight]) =>
  expect(clampMonitorDockSize({ width, height }, { width: pageWidth, height: pageHeight }, 320)).toEqual({
    width: fitWidth,
    height: fitHeight,
  }),
);

// For 1440 by 960 the height is 960 - 575 = 385, and the width 2 * (385 - 129) * 16 / 9 + 37,
// rounded to 947.
test.each([
  ['has the pictures that fit beside the controls', defaultMonitorDockSize, [1024, 700], [744, 330]],
  ['gives them what a larger window has to spare', defaultMonitorDockSize, [1440, 960], [947, 385]],
  ['and a large one', defaultMonitorDockSize, [1920, 1080], [1374, 505]],
  ['keeps the size that somebody pulled it to', { width: 600, height: 340 }, [1920, 1080], [600, 340]],
] as const)('a dock %s', (_, stored, [pageWidth, pageHeight], [width, height]) =>
  expect(fittedDockSize(stored, { width: pageWidth, height: pageHeight }, 320)).toEqual({ width, height }),
);

test('pulling the upper left corner outwards makes the dock larger', () =>
  expect(pulled({ width: 840, height: 330 }, 'nw', -50, -20)).toEqual({ width: 890, height: 350 }));
