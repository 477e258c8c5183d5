import { type ReactNode, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { control } from '../../control/index.ts';
import { controlMappingProps } from '../../control/model/control-mapping.ts';
import {
  Button,
  CheckBox,
  Choice,
  Disclosure,
  Popover,
  Slider,
  TextField,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { ControlMenuRegion } from './control-menu-host.tsx';

beforeEach(() => page.viewport(1200, 800));

const show = (view: ReactNode) => drawConsole([tabOf('live', 'Live', <div>{view}</div>), control]);
const it = page.getByTestId('it');
const entry = (name: string) => page.getByRole('menuitem', { name });

/** Title, second line and entries. */
async function menuOf(target = it): Promise<readonly string[]> {
  await target.click({ button: 'right', force: true });
  await expect.element(page.getByRole('menu')).toBeVisible();
  return [...page.getByRole('menu').element().querySelectorAll('strong, p, [role="menuitem"]')].map(
    (line) => line.textContent,
  );
}

const mixes = (count: number) => Array.from({ length: count }, (_, n) => `Mix ${n}`);
const here = { 'data-testid': 'it' };

test.each<{ name: string; view: ReactNode; lines: string }>([
  {
    name: 'a number without limits',
    view: <input {...here} type="number" aria-label="Delay" defaultValue={5} data-default-value="0" />,
    lines: 'Delay|Current: 5|Set Delay value…|Decrease by 1|Increase by 1|Copy value|Reset to default (0)',
  },
  {
    name: 'a slider whose end is off its steps',
    view: <Slider {...here} label="Size" reading="0%" step={3} value={0} onChange={() => {}} />,
    lines: 'Size|Current: 0 / range 0–100|Set Size value…|Increase by 3|Copy value|Set to minimum (0)|Learn MIDI',
  },
  {
    name: 'a short list',
    view: (
      <Choice
        {...here}
        label="Bus"
        of={[...mixes(2), ['Old', 'Old', { disabled: true }]]}
        value="Mix 0"
        onValue={() => {}}
      />
    ),
    lines: 'Bus|Selected: Mix 0|✓ Mix 0|Mix 1|Learn MIDI',
  },
  {
    name: 'a long list',
    view: <Choice {...here} label="Bus" of={mixes(13)} value="Mix 0" onValue={() => {}} />,
    lines: 'Bus|Selected: Mix 0|Choose Bus…|Learn MIDI',
  },
  {
    name: 'a check box',
    view: <CheckBox {...here} label="Loop" defaultChecked />,
    lines: 'Loop|Checked|Uncheck Loop|Learn MIDI',
  },
  { name: 'a drawer', view: <Disclosure {...here} title="Playlists" />, lines: 'Playlists|Expand Playlists' },
  {
    name: 'a disabled button',
    view: (
      <Button {...here} disabled>
        Send
      </Button>
    ),
    lines:
      'Send|Unavailable / mapping can be prepared; input applies only when enabled|Why is this control unavailable?',
  },
  {
    name: 'a button of a group',
    view: (
      <fieldset aria-label="Timer" data-context-actions>
        <Button {...here}>Start</Button>
        <Button style={{ display: 'none' }}>Pause</Button>
        <TextField label="Name" />
      </fieldset>
    ),
    lines: 'Timer|Actions for this control and its settings|Start|Edit Name…',
  },
  {
    name: 'a command',
    view: (
      <Button {...here} {...controlMappingProps('blackout')}>
        FTB
      </Button>
    ),
    lines: 'Fade to black|Control mapping|FTB|Learn MIDI|Keyboard shortcut learn',
  },
  {
    name: 'a check box in a region',
    view: (
      <ControlMenuRegion label="Scene" actions={['Rename', 'Check Loop'].map((label) => ({ label, onSelect() {} }))}>
        <CheckBox {...here} label="Loop" />
      </ControlMenuRegion>
    ),
    lines: 'Scene|Check Loop|Learn MIDI|Rename',
  },
  {
    name: 'nothing in particular',
    view: <p {...here}>Room</p>,
    lines: 'Workspace|Sunday Service|Save project|Save template|Float panels|Take selected live|Blackout',
  },
])('the menu of $name', async ({ view, lines }) => {
  show(view);
  expect((await menuOf()).join('|')).toBe(lines);
});

function Level() {
  const [level, setLevel] = useState(0.2);
  return (
    <Slider
      {...here}
      label="Level"
      max={1}
      step={0.1}
      value={level}
      reading={level}
      onChange={({ target }) => setLevel(target.valueAsNumber)}
    />
  );
}

test('a number is stepped and typed, also inside a popover, and a wrong one is refused where it was typed', async () => {
  show(
    <Popover title="Sound" button={<Button>Sound</Button>}>
      <Level />
    </Popover>,
  );
  await page.getByRole('button', { name: 'Sound' }).click();
  const reading = page.getByRole('dialog', { name: 'Sound' }).getByText(/^0\.\d+$/);
  await menuOf();
  await entry('Increase by 0.1').click();
  await expect.element(reading).toHaveTextContent(/^0\.3$/);

  await menuOf();
  await entry('Set Level value…').click();
  const field = page.getByRole('textbox', { name: 'Level (0 to 1)' });
  await expect.element(field).toHaveFocus();
  for (const [typed, problem] of [
    ['7', 'Enter a value between 0 and 1.'],
    ['0.25', 'Use increments of 0.1 starting at 0.'],
  ] as const) {
    await field.fill(typed);
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByRole('alert')).toHaveTextContent(problem);
  }
  await field.fill('0.8');
  await page.getByRole('button', { name: 'Set' }).click();
  await expect.element(reading).toHaveTextContent('0.8');
});

test('a Delete button that is pressed through its menu asks once', async () => {
  const remove = vi.fn();
  show(
    <Button {...here} onClick={withDeleteConfirmation(remove, 'Delete song')}>
      Delete song
    </Button>,
  );
  await menuOf();
  await entry('Delete song').click();
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  expect(remove).toHaveBeenCalledOnce();
});

test('a text field keeps the browser’s menu, and closes ours', async () => {
  show(
    <>
      <TextField label="Words" />
      <p {...here}>Room</p>
    </>,
  );
  await menuOf();
  const click = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
  page.getByLabelText('Words').element().dispatchEvent(click);
  expect(click.defaultPrevented).toBe(false);
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
});
