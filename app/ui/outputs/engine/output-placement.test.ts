import { expect, test, vi } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { idsOf } from '../model/displays.ts';
import { displayWithId } from '../model/program-display.ts';
import { refreshDisplays } from '../operations/windows.ts';
import { OutputPlacement } from './output-placement.ts';

const [desk, projector] = [
  { label: 'Desk', left: 0, top: 0, width: 1920, height: 1080, isPrimary: true },
  { label: 'Hall', left: 1920, top: 0, width: 1280, height: 720, isPrimary: false },
];
const displays = [desk, projector];

const displayAt = (index: number) => displayWithId(displays, idsOf(displays)[index]) ?? expect.unreachable();
const [own, home] = [displayAt(0), displayAt(1)];

function open({ fullscreen = true, fills = async () => false } = {}) {
  const { shell } = openTestShell();
  shell.run(refreshDisplays, displays);
  const move = vi.fn(async () => true);
  // As the host tells it: the place that the window had before it filled a display.
  const bounds = { x: 1920, y: 0, width: 1280, height: 720 };
  const capture = async () => [{ key: 'program', bounds, displayId: '', fullscreen, maximized: false }];
  return { move, placement: new OutputPlacement(shell, { capture, move, fills }, {} as Window) };
}

test.each([
  ['one that the desktop has moved is sent to its display again', true, true, false, 2],
  ['one that fills its display is left alone', true, true, true, 1],
  ['one that left full screen stays where it is', true, false, false, 1],
  ['a window stays where it is', false, false, false, 1],
])('the displays are told anew: %s', async (_, wasProjected, fullscreen, isThere, moves) => {
  const { move, placement } = open({ fullscreen, fills: async () => isThere });
  await placement.put('program', home, wasProjected);
  await placement.follow(displays);
  expect(move).toHaveBeenCalledTimes(moves);
});

test('who is sent to another display while the displays are told anew stays there', async () => {
  const { placement } = open({
    async fills() {
      await placement.put('program', own, true);
      return false;
    },
  });
  await placement.put('program', home, true);
  await placement.follow(displays);
  expect(placement.isOn('program', own)).toBe(true);
});
