import { beforeEach, expect, test } from 'vitest';
import { ORIGIN } from '../origin/asset-router.ts';
import { createMemoryPlatform, type MemoryPlatform, type MemoryWindow } from '../platform/memory.ts';
import type { PlatformWindow } from '../platform/platform.ts';
import { outputRequests } from './output-requests.ts';
import { OutputWindows, validateLayouts } from './output-windows.ts';
import { KnownWindows, secureWindows } from './window-rules.ts';

const projector = { x: 1920, y: 0, width: 1920, height: 1080 };
const layout = { key: 'program', bounds: projector, displayId: 'projector', fullscreen: true, maximized: false };

let platform: MemoryPlatform;
let console: PlatformWindow;
let outputs: OutputWindows;
beforeEach(async () => {
  platform = createMemoryPlatform();
  outputs = new OutputWindows(platform.displays, ORIGIN);
  secureWindows(platform, new KnownWindows(platform), { console: () => '', output: () => '' });
  platform.onChildCreated((child, { url }) => outputs.add(child, url));
  console = await platform.openMainWindow({ width: 1440, height: 960, title: 'Console' });
});

const open = (query: string) => platform.opens(console, `${ORIGIN}/?${query}`) as MemoryWindow;

test('an output is put on the projector, and what was saved there is found again', async () => {
  expect(await outputs.place('program', projector, true)).toBe(false);
  open('output=program');
  expect(await outputs.place('program', projector, true)).toBe(true);
  expect(await outputs.capture()).toEqual([layout]);
});

test('who asks whether an output fills a display moves nothing, and takes nobody’s keyboard', async () => {
  const request = outputRequests(outputs);
  const fills = (bounds: typeof projector) => request({ op: 'fills', key: 'program', bounds }, console);
  expect(await fills(projector)).toBe(false);
  open('output=program');
  await outputs.place('program', projector, true);
  console.on('focus', () => expect.unreachable());
  expect([await fills(projector), await fills({ ...projector, x: 0 })]).toEqual([true, false]);
});

test('of two moves at once, the later one has the last word', async () => {
  open('output=program');
  const desk = { x: 80, y: 80, width: 1280, height: 720 };
  await Promise.all([outputs.place('program', projector, true), outputs.place('program', desk, false)]);
  expect(await outputs.capture()).toMatchObject([{ bounds: desk, fullscreen: false }]);
});

test('who asks while a window moves hears where it comes to stand', async () => {
  open('output=program');
  const [, found] = await Promise.all([outputs.place('program', projector, true), outputs.capture()]);
  expect(found).toEqual([layout]);
});

test('a recall moves what stands elsewhere, and names what is closed', async () => {
  const program = open('output=program');
  const stage = { ...layout, key: 'receiver:stage' };
  program.pageFullScreen(true);
  expect(await outputs.restore([layout, stage])).toEqual({ missing: ['receiver:stage'], warnings: [] });
  expect(program.hasPageFullScreen).toBe(false);
  expect(await outputs.capture()).toEqual([layout]);
});

test('the projectors that a recall has opened or moved give the keyboard back to the console, once', async () => {
  let keyboard = '';
  console.on('focus', () => {
    keyboard = 'console';
  });
  const request = outputRequests(outputs);
  const recall = async () => {
    keyboard = 'elsewhere';
    await request({ op: 'restore', windows: [layout] }, console);
    return keyboard;
  };
  open('output=program');
  expect([await recall(), await recall()]).toEqual(['console', 'elsewhere']);
  await outputs.place('program', { x: 80, y: 80, width: 1280, height: 720 }, false);
  expect([await recall(), await recall()]).toEqual(['console', 'elsewhere']);
});

test('a window that stands where it was saved is left alone', async () => {
  const program = open('output=program');
  await outputs.restore([layout]);
  program.setBounds = () => Promise.reject(new Error('moved'));
  const nearly = { ...layout, bounds: { ...projector, x: 1922 } };
  expect(await outputs.restore([nearly])).toEqual({ missing: [], warnings: [] });
  expect((await outputs.restore([{ ...layout, maximized: true }])).warnings).toEqual([
    'An output window changed while recalling; reopen that output and recall again',
  ]);
});

test('without its projector an output comes to the first display', async () => {
  const program = open('output=program');
  platform.displayList = platform.displayList.slice(0, 1);
  const { warnings } = await outputs.restore([layout]);
  expect(warnings).toEqual(['Saved output monitor unavailable; output moved to primary display']);
  expect(await program.bounds()).toEqual({ x: 0, y: 0, width: 1920, height: 1040 });
  // Full, it would cover the console.
  expect(await program.isFullScreen()).toBe(false);
});

const desk = { x: 0, y: 0, width: 1920, height: 1080 };
const hd = { x: 1920, y: 0, width: 1920, height: 1080 };
test.each([
  ['half off it', hd, { x: 3000, y: 700, width: 1280, height: 720 }, { x: 2560, y: 360, width: 1280, height: 720 }],
  ['too large for it', hd, { x: 1920, y: 0, width: 3840, height: 2160 }, hd],
  ['on the console', { ...hd, x: -1920 }, { x: 600, y: 80, width: 1280, height: 720 }, { x: -1280, y: 80 }],
  ['across both', hd, { x: 0, y: 0, width: 3840, height: 1080 }, { x: 0, width: 3840 }],
])('a window that was saved with other displays, and would stand %s, comes whole to its own', async (...row) => {
  const [where, display, bounds, expected] = row;
  const program = open('output=program');
  platform.displayList = [
    { id: 'desk', bounds: desk, workArea: desk },
    { id: 'projector', bounds: display, workArea: display },
  ];
  const displayId = where === 'across both' ? 'desk' : 'projector';
  expect(await outputs.restore([{ ...layout, bounds, displayId, fullscreen: false }])).toEqual({
    missing: [],
    warnings: [],
  });
  expect(await program.bounds()).toMatchObject(expected);
});

test('a window on a venue’s screen is open, though no snapshot holds it', async () => {
  const screen = open('output=program&channel=output-aux&screen=left');
  expect([outputs.isAnyOpen, await outputs.capture()]).toEqual([true, []]);
  await screen.destroy();
  expect(outputs.isAnyOpen).toBe(false);
});

test('a closed window is forgotten, but not the one that took its place', async () => {
  const first = open('output=program');
  const second = open('output=program');
  await first.destroy();
  expect(await outputs.capture()).toHaveLength(1);
  await second.destroy();
  expect(await outputs.capture()).toEqual([]);
});

test.each([
  ['no list', {}],
  ['one key twice', [layout, layout]],
  ['too many', Array.from({ length: 33 }, (_, index) => ({ ...layout, key: `channel:${index}` }))],
  ['a broken one', [{ ...layout, fullscreen: 1 }]],
])('%s is no layout', (_, value) => expect(() => validateLayouts(value)).toThrow('Invalid output window layout'));
