import { expect, test } from 'vitest';
import type { DetectedDisplay } from '../../outputs/model/output-channel.ts';
import { Status } from '../../shell/status.ts';
import type { VenueScreen } from '../model/venue.ts';
import { Displays } from './displays.ts';

const desk = { label: 'Desk', left: 0, top: 0, width: 1600, height: 1000, isPrimary: true };
const wall = { label: 'Wall\n2', left: 1600, top: 0, width: 1280, height: 720, isPrimary: false };

function open(...answers: readonly Promise<readonly DetectedDisplay[]>[]) {
  const [waiting, message] = [[...answers], new Status()];
  const windows = {
    stuck: false,
    shown: [] as string[],
    closeAll: async () => !windows.stuck,
    openFeed: async (link: string) => void windows.shown.push(link),
    identify: () => {},
  };
  const screens = { detectAndListen: () => waiting.shift() ?? Promise.reject(new Error('Denied')) };
  return { displays: new Displays(screens, windows, message), windows, said: () => message.get().text };
}

const on = (displayId: string): VenueScreen => ({
  id: 'left',
  name: 'Left',
  x: 0,
  y: 0,
  facing: 'audience',
  outputId: 'main',
  displayId,
});

test.each([
  ['physical:Wall2:1600:0:1280:720', 'Output window opened for Wall2.', ['link']],
  ['physical:Desk:0:0:1600:1000', 'The primary control display is protected.', []],
  ['physical:Wall2:0:1000:1280:720', 'Assigned display is missing or changed.', []],
])('a feed for %s', async (displayId, sentence, shown) => {
  const { displays, windows, said } = open(Promise.resolve([desk, wall]));
  await displays.detect();
  await displays.openFeed(on(displayId), 'link');
  expect(said()).toContain(sentence);
  expect(windows.shown).toEqual(shown);
});

test('a projector that is the system’s main display gets its feed, and the console’s own display none', async () => {
  const { displays, windows, said } = open(Promise.resolve([desk, { ...wall, isHere: true }]));
  await displays.detect();
  await displays.openFeed(on('physical:Desk:0:0:1600:1000'), 'projector');
  await displays.openFeed(on('physical:Wall2:1600:0:1280:720'), 'console');
  expect(windows.shown).toEqual(['projector']);
  expect(said()).toContain('The primary control display is protected.');
});

test.each([
  [[], 'No usable displays were detected.'],
  [[desk, wall, wall], 'Displays cannot be distinguished. Use the existing output controls.'],
  [[{ ...wall, width: 0 }], 'Display geometry is unavailable. Detect displays again.'],
  [undefined, 'Display permission was denied or detection failed.'],
])('a detection that fails leaves no displays (%#)', async (answer, sentence) => {
  const { displays, said } = open(Promise.resolve([desk]), ...(answer ? [Promise.resolve(answer)] : []));
  await displays.detect();
  await displays.detect();
  expect(said()).toBe(sentence);
  expect(displays.state.get()).toMatchObject({ detected: null, detecting: false });
});

test('a late answer doesn’t replace a newer one', async () => {
  let answer = (_: readonly DetectedDisplay[]): void => {};
  const { displays } = open(new Promise((resolve) => (answer = resolve)), Promise.resolve([desk]));
  const slow = displays.detect();
  await displays.detect();
  answer([desk, wall]);
  await slow;
  expect(displays.state.get().detected).toHaveLength(1);
});

test('while a window stays open, nothing claims to be a simulation', async () => {
  const { displays, windows, said } = open();
  await displays.chooseMode('physical');
  windows.stuck = true;
  await displays.chooseMode('virtual');
  expect(displays.state.get().mode).toBe('physical');
  expect(said()).toContain('Close them manually before virtual mode.');
});
