import { expect, onTestFinished, test } from 'vitest';
import type { DesktopBridge, OutputWindowLayout } from '../../../shared/bridge.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { nameSuccessor, type Successor } from '../../shell/operations/successor.ts';
import { openTestShell } from '../../testing/shell.ts';
import { idsOf } from '../model/displays.ts';
import { displayWithId } from '../model/program-display.ts';
import { updateOutputChannel } from '../operations/channels.ts';
import { assignProgramDisplay, refreshDisplays } from '../operations/windows.ts';
import { OutputWindows } from './output-windows.ts';

const display = (left: number) => ({ label: '', left, top: 0, width: 1000, height: 600, isPrimary: left === 0 });
const program = (x: number, displayId: string): OutputWindowLayout => ({
  key: 'program',
  bounds: { x, y: 0, width: 1000, height: 600 },
  displayId,
  fullscreen: true,
  maximized: false,
});

/** The console stands on the first display. */
function open(lefts: readonly number[], standing: OutputWindowLayout) {
  const { shell } = openTestShell();
  const displays = lefts.map(display);
  shell.run(refreshDisplays, displays);
  const asked: (readonly OutputWindowLayout[] | undefined)[] = [];
  const outputs = async ({
    op,
    windows,
  }: {
    readonly op: string;
    readonly windows?: readonly OutputWindowLayout[];
  }) => {
    if (op === 'capture') return [standing];
    asked.push(windows);
    return { missing: [], warnings: [] };
  };
  const bridge = { outputs } as unknown as DesktopBridge;
  const windows = new OutputWindows(shell, { storage: createMemoryStore(), bridge, fetch });
  onTestFinished(() => windows.close());
  return { shell, displays, windows, asked };
}

test.each([
  ['belongs to its display, which stands elsewhere by now', [0, 1000, 2000], program(1000, 'projector'), 1],
  ['belongs to no other one while its own is gone', [0, 1000], program(0, 'desk'), undefined],
  ['belongs to the projector that it fills, not to one where its own stood', [0, 1000, 2000], program(1000, 'hall'), 1],
])('Program that was recalled %s', async (_, lefts, standing, home) => {
  const { windows, displays } = open(lefts, standing);
  await windows.arrange([program(2000, 'projector')]);
  const found = idsOf(displays).map((id) => displayWithId(displays, id));
  expect(found.find((one) => one && windows.placement.isOn('program', one))?.index).toBe(home);
});

const beside = { ...program(80, 'desk'), fullscreen: false };
const inWindow = { ...program(2000, 'stage'), fullscreen: false };
test.each<[string, Successor, OutputWindowLayout, boolean]>([
  ['for no window beside the console', null, beside, false],
  ['for no window on another display', null, inWindow, false],
  ['for no display that is the console’s by now', 'file', program(0, 'desk'), false],
  ['for another projector', null, program(2000, 'stage'), true],
  ['for the window that a recall had taken it from', 'before', beside, true],
])('Program leaves its projector %s', async (_, successor, saved, leaves) => {
  const { shell, windows, asked } = open([0, 1000, 2000], program(1000, 'projector'));
  shell.run(nameSuccessor, successor);
  await windows.arrange([saved]);
  expect(asked).toEqual([leaves ? [saved] : []]);
});

/** It stands in a window that is as large as its display. */
const monitor = (x: number): OutputWindowLayout => ({
  ...program(x, 'stage'),
  key: 'channel:output-aux',
  fullscreen: false,
});

test.each([
  ['stays where it is, not beside the console', 80, [], false],
  ['goes to another display', 2000, [], true],
  ['comes beside the console if it was opened again over Program', 80, ['channel:output-aux'], true],
])('a stage monitor that a recall has elsewhere %s', async (_, saved, reopened, leaves) => {
  const { windows, asked } = open([0, 1000, 2000], monitor(1000));
  await windows.arrange([monitor(saved)], reopened);
  expect(asked).toEqual([leaves ? [monitor(saved)] : []]);
});

test('a stage monitor that somebody has dragged aside keeps its chosen display through a recall', async () => {
  const { shell, windows, displays } = open([0, 1000, 2000], monitor(2000));
  const channelOf = () => shell.state.outputs.channels.find(({ id }) => id === 'output-aux');
  const [, chosen] = idsOf(displays);
  await windows.chooseChannelDisplay({ id: 'output-aux', label: '', feed: 'stage' }, chosen);
  await windows.arrange([]);
  expect(channelOf()?.displayId).toBe(chosen);
});

test.each([
  ['program', 1],
  ['channel:output-aux', 0],
  ['channel:output-aux', 1],
])('%s, which stays on its projector, isn’t bound for display %i that the recall has chosen', async (key, recalled) => {
  const { shell, windows, displays } = open([0, 1000, 2000], { ...program(2000, 'hall'), key });
  const ids = idsOf(displays);
  shell.run(assignProgramDisplay, recalled);
  shell.run(updateOutputChannel, 'output-aux', { displayId: ids[recalled] });
  await windows.arrange([{ ...program(recalled * 1000, 'stage'), key, fullscreen: false }]);
  // The next display that comes or goes would take it there.
  const { programDisplayId, channels } = shell.state.outputs;
  const chosen = key === 'program' ? programDisplayId : channels.find(({ id }) => key.endsWith(id))?.displayId;
  expect(chosen).toBe(ids[2]);
});
