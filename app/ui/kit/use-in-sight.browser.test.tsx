/*
 * Checks in a real browser that a pressed list keeps its scroll position, and that a resting mouse
 * doesn't stop it from following the current line.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import { useInSight } from './use-in-sight.ts';

const lines = Array.from({ length: 20 }, (_, line) => line);
/**
 * Filled in by each render of `Song`, so that the test can change the line without a press.
 */
let go: (line: number) => void;

/** A song without labels: one button with all its lines. */
function Song() {
  const [current, setCurrent] = useState(0);
  go = setCurrent;
  return (
    <div data-testid="list" style={{ height: 100, overflow: 'auto' }}>
      <button type="button" onClick={() => setCurrent(9)}>
        {lines.map((line) => (
          <Line key={line} counts={line === current} />
        ))}
      </button>
    </div>
  );
}

function Line({ counts }: { readonly counts: boolean }) {
  return (
    <span ref={useInSight<HTMLSpanElement>(counts)} style={{ display: 'block', height: 40 }}>
      Line
    </span>
  );
}

test('what was pressed stays in its place, and the words are followed while the mouse only rests on them', async () => {
  draw(<Song />);
  const list = page.getByTestId('list');
  const top = () => list.element().scrollTop;
  await page.getByRole('button').click({ position: { x: 5, y: 5 } });
  expect(top()).toBe(0);
  // Outlasts the 500 ms for which a press holds the list; the mouse stays on the button.
  await new Promise((resolve) => setTimeout(resolve, 600));
  go(19);
  await expect.poll(top).toBeGreaterThan(500);
});
