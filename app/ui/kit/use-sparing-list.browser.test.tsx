/*
 * Checks in a real browser which rows of a long list are clipped, first at its top and then after
 * the Tab key has moved to its end.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import { useSparingList } from './use-sparing-list.ts';

function List({ length }: { readonly length: number }) {
  return (
    <div ref={useSparingList<HTMLDivElement>()} style={{ display: 'grid', height: 200, overflow: 'auto' }}>
      {Array.from({ length }, (_, index) => `Row ${index}`).map((name) => (
        <button key={name} type="button" style={{ height: 50 }}>
          {name}
        </button>
      ))}
    </div>
  );
}

const row = (index: number) => page.getByRole('button', { name: `Row ${index}`, exact: true }).element();
const isPainted = (index: number): boolean => getComputedStyle(row(index)).clipPath === 'none';

test('rows are painted as they come near, also those that were added, and the keyboard reaches the far ones', async () => {
  // Starting with two rows leaves the other 38 to be noticed as additions.
  const show = draw(<List length={2} />);
  show(<List length={40} />);
  // The box shows 200 pixels and the margin adds 200: row 6 starts at 300 and is painted, row 20
  // at 1000 is not.
  await expect.poll(() => [0, 6, 20, 39].map(isPainted)).toEqual([true, true, false, false]);
  // Without scrolling, row 39 is still clipped when Tab has to reach it.
  row(38).focus({ preventScroll: true });
  await userEvent.tab();
  expect(document.activeElement).toBe(row(39));
  await expect.poll(() => [0, 20, 34, 39].map(isPainted)).toEqual([false, false, true, true]);
});
