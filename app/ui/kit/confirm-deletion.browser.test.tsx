/*
 * Runs the delete question in a real browser, through its wrappers and directly, and checks both
 * the answer and where the focus goes afterwards. The cases put the asking button in a clickable
 * row, a second window's document, a dialog and a menu, since each has its own way to swallow or
 * misroute a click, a key or the focus.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import {
  Button,
  confirmDeletion,
  Dialog,
  Menu,
  MenuItem,
  runAfterDeleteConfirmation,
  withDeleteConfirmation,
} from './index.ts';

const question = page.getByRole('alertdialog', { name: 'Confirm deletion' });
const focused = () => expect.poll(() => document.activeElement?.textContent);

test('deletes only on a yes, and tells the row around the button nothing', async () => {
  // Reads `currentTarget` only after the awaited answer, when React has cleared it, so returning
  // "Delete" proves that the wrapper put the button back.
  const remove = vi.fn((event: React.MouseEvent<HTMLButtonElement>) => event.currentTarget.textContent);
  const row = vi.fn();
  draw(
    // biome-ignore lint/a11y: a row that hears the pointer
    <div onClick={row}>
      <Button onClick={withDeleteConfirmation(remove, 'Delete song…')}>Delete</Button>
    </div>,
  );
  const press = () => page.getByRole('button', { name: 'Delete', exact: true }).click();

  await press();
  // The trailing "…" of the text passed in is cut off before it is shown.
  await expect.element(question).toHaveAccessibleDescription('Delete song');
  await focused().toBe('Cancel');
  await userEvent.keyboard('{Escape}');
  await expect.element(question).not.toBeInTheDocument();
  await focused().toBe('Delete');
  expect(remove).not.toHaveBeenCalled();

  await press();
  await page.getByText('Yes, delete').click();
  await expect.poll(() => remove).toHaveReturnedWith('Delete');
  expect(row).not.toHaveBeenCalled();
});

test('asks one question a window', async () => {
  const frame = document.body.appendChild(document.createElement('iframe'));
  const poppedOut = frame.contentDocument as Document;
  const first = confirmDeletion('First');
  // The open question is remembered by document, so this one is asked although `first` still
  // waits; "Second", in the same document as `first`, gets false at once.
  const elsewhere = confirmDeletion('Elsewhere', poppedOut);

  expect(await confirmDeletion('Second')).toBe(false);
  await page.getByText('Yes, delete').first().click();
  expect(await first).toBe(true);

  // Cancel is appended before the confirming button, so the first button found means no.
  poppedOut.querySelector('button')?.click();
  expect(await elsewhere).toBe(false);
  frame.remove();
});

test('a dialog beneath stays open, whatever the answer', async () => {
  const close = vi.fn();
  draw(
    <Dialog open onClose={close} title="Songs">
      <Button onClick={withDeleteConfirmation(() => {}, 'Psalm')}>Remove</Button>
    </Dialog>,
  );
  // Cancel starts with the focus: Enter alone therefore declines, and only Tab then Enter agrees.
  for (const answer of ['{Escape}', '{Enter}', '{Tab}{Enter}']) {
    await page.getByText('Remove').click();
    await focused().toBe('Cancel');
    await userEvent.keyboard(answer);
    await expect.element(question).not.toBeInTheDocument();
    await focused().toBe('Remove');
  }
  await page.getByText('Remove').click();
  await page.getByText('Cancel').click();
  await focused().toBe('Remove');
  expect(close).not.toHaveBeenCalled();
});

test('asked from a menu, the focus returns to its button', async () => {
  draw(
    <Menu label="Song">
      <MenuItem onClick={() => runAfterDeleteConfirmation(() => {}, 'Psalm')}>Delete</MenuItem>
    </Menu>,
  );
  await page.getByText('Song').click();
  await page.getByText('Delete').click();
  await focused().toBe('Cancel');
  await userEvent.keyboard('{Escape}');
  // The focused entry leaves with its menu, so the focus goes to the button its `aria-labelledby`
  // names.
  await focused().toBe('Song');
});
