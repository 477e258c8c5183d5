import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { composed, kinds } from '../../program/gallery/scenes.ts';
import { keyframeParameters } from '../../program/model/keyframe.ts';
import { defaultProgramState } from '../../program/model/program-state.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { ServicesContext } from '../../shell/views/use-services.ts';
import { draw } from '../../testing/draw.ts';
import type { OutputChannel } from '../model/output-channel.ts';
import {
  PROGRAM_CHANNEL_NAME,
  PROGRAM_STATE_KEY,
  PROGRAM_WISH_NAME,
  type ProgramMessage,
} from '../model/program-message.ts';
import { ProgramOutputPage } from './program-output-page.tsx';

const saying = (content: string): Cue => ({ ...defaultProgramState.cue, id: content, content });

const program = (content: string, ...outputChannels: OutputChannel[]): ProgramMessage => ({
  ...defaultProgramState,
  cue: saying(content),
  outputChannels,
  channelCues: {},
  stageDisplay: true,
});

/** Opens an output window while the console shows something. Returns the console's voice. */
function openOutput(shown: unknown, query = ''): (message: unknown) => void {
  const before = window.location.href;
  window.history.replaceState(null, '', `?output=program${query}`);
  const console = new BroadcastChannel(PROGRAM_CHANNEL_NAME);
  const wishes = new BroadcastChannel(PROGRAM_WISH_NAME);
  const isAsked = new Promise<void>((resolve) => {
    wishes.onmessage = () => resolve(console.postMessage(shown));
  });
  onTestFinished(() => {
    wishes.close();
    console.close();
    window.history.replaceState(null, '', before);
  });
  const services = {
    storage: createMemoryStore({ [PROGRAM_STATE_KEY]: program('Of an older day') }),
    bridge: undefined,
    fetch,
  };
  draw(
    <ServicesContext value={services}>
      <ProgramOutputPage />
    </ServicesContext>,
  );
  return (message) => void isAsked.then(() => console.postMessage(message));
}

const picture = page.getByLabelText('Program output');

test('a window that opens late is black until it is sent Program, whatever is stored, and has nothing over it', async () => {
  openOutput(program('Come, ye thankful people'));
  const seen = new Set<string | null>();
  await expect.poll(() => seen.add(picture.element().textContent).size).toBe(2);
  expect([...seen]).toEqual(['', 'Psalm 23:1-3Come, ye thankful people']);
  expect(getComputedStyle(picture.element()).cursor).toBe('none');
  await expect.poll(async () => (await navigator.locks.query()).held?.map(({ name }) => name)).toContain(location.href);
});

test('a message that can’t be read keeps the picture, and the next one shows', async () => {
  const say = openOutput(program('Raise the song'));
  for (const torn of [null, 'Program', { cue: null }, { ...program('Torn'), textFormat: { size: 'large' } }]) say(torn);
  say(program('All is safely gathered in'));
  const seen: (string | null)[] = [];
  await expect
    .poll(() => {
      seen.push(picture.element().textContent);
      return seen.at(-1);
    })
    .toContain('gathered in');
  expect(seen.every((text) => /^$|Raise the song|gathered in/.test(text ?? ''))).toBe(true);
});

test('a channel shows content of its own until it follows Program again', async () => {
  const channel: OutputChannel = { id: 'output-aux', label: 'Aux', feed: 'program' };
  const frozen = { ...channel, content: { ...defaultProgramState, cue: saying('Welcome') } };
  const say = openOutput(program('First verse', frozen), '&channel=output-aux');
  await expect.element(picture).toHaveTextContent('Welcome');
  say(program('Second verse', channel));
  await expect.element(picture).toHaveTextContent('Second verse');
});

test('black is black: no ground, no words', async () => {
  const say = openOutput(program('Hidden'));
  await expect.element(picture).toHaveTextContent('Hidden');
  say({ ...program('Hidden'), blackout: true });
  await expect.poll(() => picture.element().textContent).toBe('');
  expect(picture.element().querySelector('canvas')).toBeNull();
});

/** Every kind of layer with the same odd fields, which the check at the door lets pass. */
const withLayers = (odd: object) => ({
  cue: composed(
    Object.values(kinds).map((layer) => ({ ...layer, ...odd })),
    { playing: true, position: 5, startedAt: Date.now() },
  ).cue,
});
const keyframes = (value: unknown) =>
  keyframeParameters
    .filter((parameter) => parameter !== 'start' && parameter !== 'duration')
    .map((parameter) => ({ id: parameter, parameter, time: 0, value }));

test.each<[string, object]>([
  [
    'letters without end',
    { cue: { ...saying('Holy'), type: 'song' }, textFormat: { ...defaultProgramState.textFormat, size: 1.7e308 } },
  ],
  [
    'names that every object has',
    withLayers({ motion: '__proto__', backgroundStyle: 'constructor', effect: 'toString' }),
  ],
  ['styles in place of colours', withLayers({ color: 'url(/x);top:0', titleAccent: 'red;' })],
  ['a book for a title', withLayers({ content: 'and it was so, '.repeat(20_000) })],
  ['empty records', withLayers({ proceduralParams: {}, timer: {}, quiz: { items: [null] }, colorGrade: {} })],
  ['numbers out of all bounds', withLayers({ scale: 1e300, depth: 1400, fontSize: -1, layerBlur: 1e9, rotateY: 90 })],
  ['keyframes of the wrong kind', withLayers({ keyframes: keyframes('constructor') })],
  ['one id for all layers', withLayers({ id: 'dark' })],
])('an output shows %s without a fault, and nothing of it stays behind', async (_, odd) => {
  const faults = vi.spyOn(console, 'error');
  onTestFinished(() => faults.mockRestore());
  const say = openOutput({ ...program('Odd'), ...odd });
  await new Promise(requestAnimationFrame);
  expect(picture.element().textContent).not.toContain('Odd');
  await expect.poll(() => picture.element().querySelector('p, [role=img]')).not.toBeNull();
  say(program('It is well'));
  await expect.element(picture).toHaveTextContent('It is well');
  expect(picture.element().querySelectorAll('canvas')).toHaveLength(1);
  expect(faults).not.toHaveBeenCalled();
});
