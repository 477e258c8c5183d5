import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { OutputWindowLayout } from '../../../shared/bridge.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { outputWindowsSection, restoreOutputWindows } from './output-windows-section.ts';

const layout = (key: string): OutputWindowLayout => ({
  key,
  bounds: { x: 1920, y: 0, width: 1920, height: 1080 },
  displayId: '2',
  fullscreen: true,
  maximized: false,
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Windows that stand on the desktop so many tries after they were opened. */
function desktop(open: string[], slowness = 0) {
  const coming = new Map<string, number>();
  const arranged: string[][] = [];
  const windows = {
    unopened: 'It could not reopen',
    capture: async () => open.map(layout),
    arrange: async (layouts: readonly OutputWindowLayout[]) => {
      for (const [key, tries] of coming) {
        coming.set(key, tries - 1);
        if (tries <= 0) open.push(key);
      }
      const missing = layouts.map(({ key }) => key).filter((key) => !open.includes(key));
      arranged.push(layouts.map(({ key }) => key).filter((key) => open.includes(key)));
      return { missing, warnings: [] };
    },
    reopen: async (key: string) => {
      if (key === 'channel:deleted') return false;
      coming.set(key, slowness);
      return true;
    },
  };
  return { windows, arranged };
}

async function restore(keys: readonly string[], { windows }: ReturnType<typeof desktop>) {
  const done = restoreOutputWindows(windows, keys.map(layout));
  await vi.advanceTimersByTimeAsync(5000);
  return done;
}

test('a closed output is opened again and then put in its place, though one of them is gone for good', async () => {
  const outputs = desktop(['receiver:stage'], 3);
  expect(await restore(['channel:deleted', 'program', 'receiver:stage'], outputs)).toEqual([
    'Saved output channel no longer exists',
  ]);
  expect(outputs.arranged.at(-1)).toEqual(['program', 'receiver:stage']);
});

test('outputs that never open are told of once', async () => {
  const outputs = desktop([], 1000);
  expect(await restore(['program', 'channel:output-aux'], outputs)).toEqual(['It could not reopen']);
  expect(outputs.arranged).toHaveLength(22);
});

const { validate } = outputWindowsSection(desktop([]).windows);
test.each([
  ['no list', {}, 'Invalid saved output windows'],
  ['33 windows', Array.from({ length: 33 }, (_, n) => layout(`channel:${n}`)), 'Invalid saved output windows'],
  ['one output twice', [layout('program'), layout('program')], 'Invalid saved output window'],
])('%s is refused', (_, section, sentence) => expect(() => validate(section)).toThrow(new Refusal(sentence)));
