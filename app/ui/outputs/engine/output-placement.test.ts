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

test.each([
  ['one that fills its display is sent there again, where the desktop may have moved it from', true, true, 2],
  ['one that left full screen stays where it is', true, false, 1],
  ['a window stays where it is', false, false, 1],
])('the displays are told anew: %s', async (_, wasProjected, fullscreen, moves) => {
  const { shell } = openTestShell();
  shell.run(refreshDisplays, displays);
  const move = vi.fn(async () => true);
  // As the host tells it: the place that the window had before it filled a display.
  const bounds = { x: 1920, y: 0, width: 1280, height: 720 };
  const capture = async () => [{ key: 'program', bounds, displayId: '', fullscreen, maximized: false }];
  const placement = new OutputPlacement(shell, { capture, move }, {} as Window);
  const home = displayWithId(displays, idsOf(displays)[1]) ?? expect.unreachable();
  await placement.put('program', home, wasProjected);
  await placement.follow(displays);
  expect(move).toHaveBeenCalledTimes(moves);
});
