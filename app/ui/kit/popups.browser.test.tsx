/*
 * Tests in a real browser what depends on windows, focus and native number fields. The first three
 * tests draw into an iframe, which has a document of its own as a popped-out window has, and
 * search only there: a popup that opened in the main page would not be found. The last two record
 * the numbers a field hands out while keys and the wheel act on it.
 */
import { type ReactNode, useState } from 'react';
import { createPortal } from 'react-dom';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { draw } from '../testing/draw.ts';
import { Button, Dialog, Menu, MenuItem, NumberField, Tooltip } from './index.ts';

/** Shows a view in a page of its own, as a popped-out window does. */
function popOut(view: ReactNode) {
  const frame = document.body.appendChild(document.createElement('iframe'));
  // Registered before anything is drawn, so the frame goes even when the test fails.
  onTestFinished(() => frame.remove());
  // The portal puts the elements into the frame while React's tree stays in the main page. No
  // `HoldingPage` is given, so popups have to find their page by their anchor.
  draw(createPortal(view, (frame.contentDocument as Document).body));
  return page.frameLocator(page.elementLocator(frame));
}

test('a menu opens in the window of its button', async () => {
  const save = vi.fn();
  const popped = popOut(
    <Menu label="File">
      <MenuItem onClick={() => {}}>Open</MenuItem>
      <MenuItem onClick={save}>Save</MenuItem>
    </Menu>,
  );
  await popped.getByRole('button', { name: 'File' }).click();
  await popped.getByRole('menuitem', { name: 'Save' }).click();
  expect(save).toHaveBeenCalledOnce();
  await expect.element(popped.getByRole('menu')).not.toBeInTheDocument();
});

test('a hover text opens in the window of its control', async () => {
  const popped = popOut(
    <Tooltip text="Next cue">
      <Button>NEXT</Button>
    </Tooltip>,
  );
  await popped.getByRole('button').hover();
  await expect.element(popped.getByText('Next cue')).toBeVisible();
});

test('a dialog opens in the window where it is written, and Escape first takes back a half-typed number', async () => {
  const close = vi.fn();
  const popped = popOut(
    <Dialog open onClose={close} title="Pages">
      <NumberField label="Lines" value={4} onValue={() => {}} />
    </Dialog>,
  );
  const lines = popped.getByRole('dialog', { name: 'Pages' }).getByLabelText('Lines');
  // Keys go to whatever has the focus, so the test waits for it before it types.
  await expect.element(lines).toHaveFocus();
  await lines.fill('7');
  await userEvent.keyboard('{Escape}');
  await expect.element(lines).toHaveValue(4);
  // The 4 alone would prove little, as `onValue` does nothing here. That `close` was not called
  // shows that the field kept this Escape to itself.
  expect(close).not.toHaveBeenCalled();
  // Nothing is half-typed any more, so the field lets this Escape through to the dialog.
  await userEvent.keyboard('{Escape}');
  expect(close).toHaveBeenCalledOnce();
});

/**
 * Reports its number with each draw, so numbers that stood only for a moment are recorded, too.
 */
function Lines({ onRender }: { readonly onRender: (lines: number) => void }) {
  const [lines, setLines] = useState(4);
  onRender(lines);
  return <NumberField label="Lines" min={2} max={12} value={lines} onValue={setLines} />;
}

test('a number counts when it is complete', async () => {
  const shown = vi.fn();
  draw(<Lines onRender={shown} />);
  const field = page.getByLabelText('Lines');
  // Selects the old number first, so that the keys replace it.
  const type = async (keys: string) => {
    await field.click();
    await userEvent.keyboard(`{Control>}a{/Control}${keys}`);
  };

  await type('10{Enter}');
  // An emptied field without `onClear` gets its old number back.
  await type('{Backspace}{Tab}');
  await expect.element(field).toHaveValue(10);
  // 99 is cut to the maximum, 12.
  await type('99{Tab}');
  await expect.element(field).toHaveValue(12);
  await type('{ArrowDown}');
  await expect.element(field).toHaveValue(11);
  // A set, because redraws repeat numbers. Had the 1 of "10" been applied on the way, it would
  // have been raised to the minimum, and a 2 would stand here.
  expect(new Set(shown.mock.calls.flat())).toEqual(new Set([4, 10, 12, 11]));
});

test('the wheel scrolls over a number that was clicked, and leaves it alone', async () => {
  const shown = vi.fn();
  draw(
    <div data-testid="form" style={{ height: 100, overflow: 'auto' }}>
      <Lines onRender={shown} />
      <div style={{ height: 1000 }} />
    </div>,
  );
  const field = page.getByLabelText('Lines');
  await field.click();
  await userEvent.wheel(field, { delta: { y: 20 } });
  await expect.poll(() => page.getByTestId('form').element().scrollTop).toBeGreaterThan(0);
  await expect.element(field).toHaveFocus();
  // The arrow works only if the field is no longer read-only after the wheel. It steps from 4 to
  // 3; had the wheel changed the number as well, another one would have been recorded.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(field).toHaveValue(3);
  expect(new Set(shown.mock.calls.flat())).toEqual(new Set([4, 3]));
});
