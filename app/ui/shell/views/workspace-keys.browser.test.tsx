import { useState } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { control } from '../../control/index.ts';
import {
  Button,
  CheckBox,
  confirmDeletion,
  Dialog,
  Menu,
  MenuItem,
  NumberField,
  ParameterKnob,
  Slider,
  TextField,
} from '../../kit/index.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';

beforeEach(() => page.viewport(1200, 800));

function Controls({ pressed }: { readonly pressed: () => void }) {
  const [asking, setAsking] = useState(false);
  const [isAside, setAside] = useState(false);
  const [noting, setNoting] = useState(true);
  const [lines, setLines] = useState(4);
  return (
    <>
      <TextField label="Words" />
      <Button onClick={pressed}>Detect</Button>
      <Slider label="Size" value={50} onChange={() => {}} />
      <Menu label="More">
        <MenuItem onClick={() => {}}>Nothing</MenuItem>
      </Menu>
      <Button onClick={() => void confirmDeletion('Delete cue')}>Delete</Button>
      <Button onClick={() => setAsking(true)}>Ask</Button>
      <Dialog open={asking} onClose={() => setAsking(false)} title="Question" />
      <Button onClick={() => setAside(true)}>Cameras</Button>
      <Dialog open={isAside} onClose={() => setAside(false)} title="Cameras" modeless>
        <Button onClick={pressed}>Left</Button>
        <Slider label="Pace" value={50} onChange={() => {}} />
        <ParameterKnob
          label="Tint"
          caption="Tint"
          value={50}
          min={0}
          max={99}
          step={1}
          resetValue={0}
          onChange={pressed}
        />
        <NumberField label="Lines" value={lines} onValue={setLines} />
        <form onSubmit={(event) => event.preventDefault()}>
          <CheckBox label="Remember login" />
        </form>
      </Dialog>
      {noting && <TextField label="Note" onChange={({ target }) => setNoting(target.value !== 'Dear')} />}
    </>
  );
}

function open() {
  const pressed = vi.fn();
  const shell = drawConsole([
    tabOf('live', 'Live', <Controls pressed={pressed} />),
    tabOf('library', 'Library'),
    control,
  ]);
  return { shell, pressed };
}

const button = (name: string) => page.getByRole('button', { name, exact: true });

test.each([
  ['a text field', () => page.getByLabelText('Words').click()],
  ['a slider', () => page.getByRole('slider').click()],
  [
    'a menu',
    async () => {
      await button('More').click();
      await expect.element(page.getByRole('menu')).toBeVisible();
    },
  ],
  [
    'the question before a deletion',
    async () => {
      await button('Delete').click();
      await expect.element(page.getByRole('alertdialog')).toBeVisible();
    },
  ],
  [
    'a form in a box that asks nothing',
    async () => {
      await button('Cameras').click();
      await page.getByLabelText('Remember login').click();
    },
  ],
  [
    'a dialog that has lost the focus',
    async () => {
      await button('Ask').click();
      await expect.element(page.getByRole('dialog')).toHaveFocus();
      page.getByRole('dialog').element().blur();
    },
  ],
])('no key reaches the audience from %s', async (_, enter) => {
  const { shell } = open();
  await enter();
  const { program } = shell.state;
  await userEvent.keyboard('b{Enter}');
  expect(shell.state.program).toBe(program);
});

test.each([
  ['a button', () => button('Detect').click()],
  ['a tab', () => page.getByRole('tab', { name: 'Live' }).click()],
  [
    'a button of a box that asks nothing',
    async () => {
      await button('Cameras').click();
      await button('Left').click();
    },
  ],
  [
    'a slider of such a box',
    async () => {
      await button('Cameras').click();
      await page.getByRole('slider', { name: 'Pace' }).click();
    },
  ],
  [
    'the arrow of a number in such a box',
    async () => {
      await button('Cameras').click();
      const field = page.getByLabelText('Lines');
      const { width } = field.element().getBoundingClientRect();
      await field.click({ position: { x: width - 14, y: 7 } });
      await expect.element(field).toHaveValue(5);
    },
  ],
  [
    'a menu that was closed again',
    async () => {
      await button('More').click();
      await page.getByRole('menuitem').click();
      await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
    },
  ],
  [
    'a field that was left with Escape',
    async () => {
      await page.getByLabelText('Words').click();
      await userEvent.keyboard('{Escape}');
    },
  ],
])('after a click on %s the keys run the service', async (_, click) => {
  const { shell, pressed } = open();
  await click();
  pressed.mockClear();
  await userEvent.keyboard('{ArrowUp}{ArrowRight}{ArrowUp}{Enter}');
  expect(shell.state.activity.latest).toBe('Prayer Night is now live');
  expect(pressed).not.toHaveBeenCalled();
});

test('in a box that asks nothing too, the arrows turn the knob that was clicked', async () => {
  const { shell, pressed } = open();
  await button('Cameras').click();
  await page.getByRole('slider', { name: 'Tint' }).click();
  const { queue } = shell.state;
  await userEvent.keyboard('{ArrowUp}');
  expect(pressed).toHaveBeenCalledWith(51);
  expect(shell.state.queue).toBe(queue);
  await userEvent.keyboard('b');
  expect(shell.state.program.blackout).toBe(true);
});

test('a button that was walked to takes Enter and Space, until the next key of the service', async () => {
  const { shell, pressed } = open();
  await page.getByLabelText('Words').click();
  await userEvent.keyboard('{Tab}{Enter} ');
  expect(pressed).toHaveBeenCalledTimes(2);
  expect(shell.state.program.lastTake).toBeFalsy();
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect(pressed).toHaveBeenCalledTimes(2);
  expect(shell.state.activity.latest).toBe('Prayer Night is now live');
});

test.each([
  ['a click', () => page.getByRole('tab', { name: 'Live' }).click()],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['a pause', () => new Promise((done) => setTimeout(done, 1600))],
])('letters for a field that went away run nothing, until %s', async (_, giveUp) => {
  const { shell } = open();
  await page.getByLabelText('Note').click();
  const { program } = shell.state;
  await userEvent.keyboard('Dear bs{Enter}b');
  expect(shell.state.program).toBe(program);
  await giveUp();
  await userEvent.keyboard('b');
  expect(shell.state.program.blackout).toBe(true);
});

test('a key that the desktop program keeps from the browser is still the production’s', async () => {
  const cancel = (press: KeyboardEvent) => press.preventDefault();
  window.addEventListener('keydown', cancel, true);
  onTestFinished(() => window.removeEventListener('keydown', cancel, true));
  const { shell } = open();
  await expect.element(button('Detect')).toBeVisible();
  await userEvent.keyboard('b');
  expect(shell.state.program.blackout).toBe(true);
});
