import { createPortal } from 'react-dom';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { useContextMenu } from './use-context-menu.ts';

beforeEach(() => page.viewport(1200, 800));

function Cue({ chosen }: { readonly chosen: (entry: string) => void }) {
  const openContextMenu = useContextMenu();
  const actions = ['Select cue', 'Delete cue'].map((label) => ({ label, onSelect: () => chosen(label) }));
  return (
    <button
      type="button"
      style={{ position: 'fixed', right: 0, bottom: 0 }}
      onContextMenu={(click) => openContextMenu(click, 'Welcome', actions, 'Announcements')}
    >
      The cue
    </button>
  );
}

const menu = page.getByRole('menu', { name: 'Welcome' });

async function openMenu() {
  await page.getByText('The cue').click({ button: 'right' });
  await expect.element(menu).toHaveFocus();
}

test('a menu stays inside the window, is walked by keys, and asks before it deletes', async () => {
  const chosen = vi.fn();
  drawConsole([tabOf('live', 'Live', <Cue chosen={chosen} />)]);
  await openMenu();
  const { right, bottom } = menu.element().getBoundingClientRect();
  expect([right, bottom].map(Math.round)).toEqual([1192, 792]);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(chosen.mock.calls).toEqual([['Select cue']]);

  for (const answer of ['Cancel', 'Yes, delete']) {
    await openMenu();
    await menu.getByText('Delete cue').click();
    await expect.element(page.getByRole('alertdialog')).toHaveTextContent('Delete cue: Welcome');
    await expect.element(menu).not.toBeInTheDocument();
    await page.getByRole('button', { name: answer }).click();
  }
  expect(chosen.mock.calls).toEqual([['Select cue'], ['Delete cue']]);
});

test.each([
  ['a click beside it', () => page.getByRole('heading', { level: 1 }).click()],
  ['a key', () => userEvent.keyboard('x')],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['another size of the window', () => page.viewport(1100, 800)],
])('%s closes the menu', async (_, act) => {
  drawConsole([tabOf('live', 'Live', <Cue chosen={() => {}} />)]);
  await openMenu();
  await menu.hover();
  await page.getByRole('heading', { level: 1 }).hover();
  await expect.element(menu).toBeVisible();
  await act();
  await expect.element(menu).not.toBeInTheDocument();
});

test('in a popped-out window the menu opens there', async () => {
  const frame = document.body.appendChild(document.createElement('iframe'));
  frame.style.cssText = 'position: fixed; z-index: 1; width: 500px; height: 400px';
  onTestFinished(() => frame.remove());
  const chosen = vi.fn();
  drawConsole([tabOf('live', 'Live', createPortal(<Cue chosen={chosen} />, frame.contentDocument?.body ?? frame))]);
  const popped = page.frameLocator(page.elementLocator(frame));
  await popped.getByText('The cue').click({ button: 'right' });
  await popped.getByRole('menuitem', { name: 'Select cue' }).click();
  expect(chosen).toHaveBeenCalledWith('Select cue');
});
