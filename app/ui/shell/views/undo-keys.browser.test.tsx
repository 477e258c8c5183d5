/*
 * Checks how key presses become undo and redo. `open` sets up a test shell with a history over one
 * field, the playlists, and returns a way to rename and a way to read the first playlist's name,
 * which starts as Sunday Service. The tests rename by pointer, by typing or directly, press the
 * keys and see which name is left; one group asks `undoShortcut` alone.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { renamePlaylist } from '../../queue/operations/playlists.ts';
import { draw } from '../../testing/draw.ts';
import { openTestShell } from '../../testing/shell.ts';
import { listenForUndo, ownUndoProps, undoShortcut } from '../engine/undo-keys.ts';
import { WorkspaceUndo } from '../engine/workspace-undo.ts';

function open() {
  const { shell } = openTestShell();
  const areas = [{ name: 'live', undo: { workspace: 'live', fields: { queue: ['playlists'] } } }] as const;
  // The area describes its undo by fields alone, so no engine should be asked for: a call of `get`
  // fails the test.
  const histories = new WorkspaceUndo(shell, { areas, get: () => expect.unreachable() });
  // `listenForUndo` returns what ends it. Without that, this listener would still hear the keys of
  // the next test.
  onTestFinished(listenForUndo(shell, histories, window));
  return {
    rename: (name: string) => shell.run(renamePlaylist, name),
    name: () => shell.state.queue.playlists[0]?.name,
  };
}

const UNDO = '{Control>}z{/Control}';

test('all that one pull of the pointer does is undone at once, and the click after it by itself', async () => {
  const { rename, name } = open();
  draw(
    <button
      type="button"
      onPointerDown={() => rename('Pressed')}
      onPointerUp={() => rename('Let go')}
      onClick={() => rename('Clicked')}
    >
      Fader
    </button>,
  );
  await page.getByRole('button').click();
  await userEvent.keyboard(UNDO);
  // Pressed and Let go form one step and Clicked another, so the first undo takes back the click
  // alone.
  expect(name()).toBe('Let go');
  await userEvent.keyboard(UNDO);
  expect(name()).toBe('Sunday Service');
  // Two forms of redo in turn: Control with Y brings back Let go, then Meta with Shift and Z
  // brings back Clicked.
  await userEvent.keyboard('{Control>}y{/Control}{Meta>}{Shift>}Z{/Shift}{/Meta}');
  expect(name()).toBe('Clicked');
  // Neither Control with Alt and Z nor a bare z may undo anything.
  await userEvent.keyboard('{Control>}{Alt>}z{/Alt}{/Control}z');
  expect(name()).toBe('Clicked');
});

test('what is typed in one field is one step, and what came meanwhile another', async () => {
  const { rename, name } = open();
  draw(
    <>
      <input maxLength={6} onChange={({ target }) => rename(target.value)} />
      <button type="button">Elsewhere</button>
    </>,
  );
  // Takes the focus out of the field, where the shell would leave the undo keys alone.
  const leave = () => page.getByRole('button').click();
  // `maxLength` cuts this to Advent, and its six renames make one step.
  await userEvent.type(page.getByRole('textbox'), 'Advent is full');
  rename('From a phone');
  await leave();
  // The field still holds Advent, whatever the playlist is called by now, so two characters less
  // give Adve.
  await userEvent.type(page.getByRole('textbox'), '{Backspace}{Backspace}');
  await leave();
  const undone = [name()];
  for (const _ of [1, 2, 3]) {
    await userEvent.keyboard(UNDO);
    undone.push(name());
  }
  expect(undone).toEqual(['Adve', 'From a phone', 'Advent', 'Sunday Service']);
});

test.each([
  ['a text field', <input key="" data-testid="focus" />, false],
  [
    'a dialog',
    <dialog key="" open>
      <button type="button" data-testid="focus">
        OK
      </button>
    </dialog>,
    false,
  ],
  ['a check box', <input key="" type="checkbox" data-testid="focus" />, true],
  ['a slider', <input key="" type="range" data-testid="focus" />, true],
])('in %s', async (_, view, undoes) => {
  const { rename, name } = open();
  draw(view);
  await page.getByTestId('focus').click();
  rename('Easter');
  await userEvent.keyboard(UNDO);
  expect(name()).toBe(undoes ? 'Sunday Service' : 'Easter');
});

test.each([
  ['Russian', 'я', 'KeyZ', 'undo'],
  ['Greek', 'υ', 'KeyY', 'redo'],
  ['German, whose Z lies elsewhere', 'z', 'KeyY', 'undo'],
  ['French, with a W in that place', 'w', 'KeyZ', undefined],
  ['Dvorak, with a sign in that place', ';', 'KeyZ', undefined],
])('on a keyboard for %s', (_, key, code, wanted) => {
  // A Latin letter counts as typed: the German z undoes although it lies on KeyY. For я and υ the
  // place of the key decides instead. The w and the semicolon stand on KeyZ but mean neither.
  expect(undoShortcut(new KeyboardEvent('keydown', { key, code, ctrlKey: true }))).toBe(wanted);
});

test('a view with an undo of its own gets the key once, wherever the focus is', async () => {
  const { rename, name } = open();
  const own = vi.fn();
  draw(
    <>
      <button type="button">Outside</button>
      <button
        type="button"
        {...ownUndoProps('live')}
        onKeyDown={(press) => {
          const wanted = undoShortcut(press);
          if (!wanted) return;
          press.preventDefault();
          own(wanted);
        }}
      >
        Inside
      </button>
    </>,
  );
  rename('Easter');
  for (const place of ['Outside', 'Inside']) {
    await page.getByText(place).click();
    await userEvent.keyboard(UNDO);
  }
  // One call for each place, and the name stays Easter: the shell's own history did not act on
  // either press.
  expect([own.mock.calls, name()]).toEqual([[['undo'], ['undo']], 'Easter']);
});
