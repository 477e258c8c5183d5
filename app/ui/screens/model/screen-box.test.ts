/*
 * Checks dragging and resizing by the edges that come out, first against walls and least size,
 * then with the pull of alignment lines.
 */
import { expect, test } from 'vitest';
import { alignGesture } from './align.ts';
import { resizeScreenByGesture, type ScreenBox } from './screen-box.ts';

/**
 * Its edges are 20, 10, 40 and 50 percent.
 */
const screen = { x: 0.3, y: 0.3, width: 0.2, height: 0.4 };

/** Left, top, right and bottom, in percent. */
const edges = ({ x, y, width, height }: ScreenBox) =>
  [x - width / 2, y - height / 2, x + width / 2, y + height / 2].map((edge) => Math.round(edge * 1000) / 10);

// In the 'nw' case the right and bottom edges stay at 40 and 50, while the dragged ones stop 16
// and 24 short of them.
test.each([
  ['move', 2, -2, [80, 0, 100, 40]],
  ['w', -1, 0.2, [0, 10, 40, 50]],
  ['nw', 1, 1, [24, 26, 40, 50]],
  ['se', 1, -1, [20, 10, 100, 34]],
] as const)('%s by %d, %d stops at the walls and at the least size', (gesture, dx, dy, expected) => {
  expect(edges(resizeScreenByGesture(screen, gesture, dx, dy))).toEqual(expected);
});

/**
 * Its edges lie at 65 and 95 across, 52 and 78 down.
 */
const neighbour = { x: 0.8, y: 0.65, width: 0.3, height: 0.26 };

// The first drag brings the middle to 0.495, within 0.01 of 0.5, so it rests there. The last
// brings the right edge to 0.63, which is 0.02 short of 0.65, and stays.
test.each([
  ['its middle on the axis of the room', 'move', { x: 0.195, y: 0.05 }, [40, 15, 60, 55], [0.5, undefined]],
  ['its edge on a neighbour’s', 'e', { x: 0.245, y: 0.2 }, [20, 10, 65, 50], [0.65, undefined]],
  ['level with a neighbour', 'move', { x: 0.03, y: 0.355 }, [23, 45, 43, 85], [undefined, 0.65]],
  ['nowhere, out of reach', 'e', { x: 0.23, y: 0 }, [20, 10, 63, 50], [undefined, undefined]],
] as const)('a dragged screen rests with %s', (_, gesture, offset, expected, lines) => {
  const { box, guides } = alignGesture(screen, gesture, offset, [neighbour], { x: 0.01, y: 0.01 });
  expect(edges(box)).toEqual(expected);
  expect([guides.x, guides.y].map((line) => line && Number(line.toFixed(6)))).toEqual(lines);
});
