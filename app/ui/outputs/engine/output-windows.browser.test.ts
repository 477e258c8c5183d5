import { expect, onTestFinished, test } from 'vitest';
import type { DesktopBridge, OutputWindowLayout } from '../../../shared/bridge.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { openTestShell } from '../../testing/shell.ts';
import { idsOf } from '../model/displays.ts';
import { displayWithId } from '../model/program-display.ts';
import { refreshDisplays } from '../operations/windows.ts';
import { OutputWindows } from './output-windows.ts';

const display = (left: number) => ({ label: '', left, top: 0, width: 1000, height: 600, isPrimary: left === 0 });
const program = (x: number, displayId: string): OutputWindowLayout => ({
  key: 'program',
  bounds: { x, y: 0, width: 1000, height: 600 },
  displayId,
  fullscreen: true,
  maximized: false,
});

test.each([
  ['belongs to its display, which stands elsewhere by now', [0, 1000, 2000], program(1000, 'projector'), 1],
  ['belongs to no other one while its own is gone', [0, 1000], program(0, 'desk'), undefined],
])('Program that was recalled %s', async (_, lefts, standing, home) => {
  const { shell } = openTestShell();
  const displays = lefts.map(display);
  shell.run(refreshDisplays, displays);
  const outputs = async ({ op }: { readonly op: string }) =>
    op === 'capture' ? [standing] : { missing: [], warnings: [] };
  const windows = new OutputWindows(shell, {
    storage: createMemoryStore(),
    bridge: { outputs } as unknown as DesktopBridge,
    fetch,
  });
  onTestFinished(() => windows.close());
  await windows.arrange([program(2000, 'projector')]);
  const found = idsOf(displays).map((id) => displayWithId(displays, id));
  expect(found.find((one) => one && windows.placement.isOn('program', one))?.index).toBe(home);
});
