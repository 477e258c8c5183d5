/*
 * Draws four buttons on the selection hook and clicks through them in a browser. A click event
 * serves as the modifiers for `choose`, and the selected ids come back joined by commas in the
 * `output`, whose implicit role is `status`.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { draw } from '../../testing/draw.ts';
import { manageSelection } from './manage-selection.ts';

const songs = ['a', 'b', 'c', 'd'];

function Songs({ account }: { readonly account: string }) {
  const { ids, choose } = manageSelection(account);
  return (
    <>
      {songs.map((song) => (
        <button key={song} type="button" onClick={(event) => choose(song, songs, event)}>
          {song}
        </button>
      ))}
      <output>{ids.join()}</output>
    </>
  );
}

test('Shift keeps the anchor, and another account starts with nothing selected', async () => {
  const redraw = draw(<Songs account="anna" />);
  const selected = page.getByRole('status');
  const shift = { modifiers: ['Shift' as const] };

  await page.getByText('b').click();
  await page.getByText('d').click(shift);
  await expect.element(selected).toHaveTextContent('b,c,d');
  // The anchor is still b, since a click with Shift leaves it alone, so the range now runs from a
  // to b.
  await page.getByText('a').click(shift);
  await expect.element(selected).toHaveTextContent('a,b');

  redraw(<Songs account="ben" />);
  await expect.element(selected).toHaveTextContent(/^$/);
  await page.getByText('c').click(shift);
  await expect.element(selected).toHaveTextContent('c');
});
