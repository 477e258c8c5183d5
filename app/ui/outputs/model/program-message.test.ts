import { expect, test } from 'vitest';
import { starterCompositeLayers } from '../../program/model/starter.ts';
import { defaultTextFormat } from '../../program/model/text-format.ts';
import { starterQueueCues } from '../../queue/model/starter.ts';
import type { State } from '../../state.ts';
import { openTestShell } from '../../testing/shell.ts';
import { loadOutputChannels } from './channels.ts';
import type { OutputChannel } from './output-channel.ts';
import { outputContent, programMessage, streamOutputContent } from './program-message.ts';
import { readProgramMessage } from './read-message.ts';
import { isOwnRelay, outputRelayMessage, readRelayReply, withRelayId } from './relay.ts';

const [song, psalm, loop] = starterQueueCues;
const [background] = starterCompositeLayers;
const webLink = { ...starterCompositeLayers[0], id: 'web', kind: 'web-link' } as const;
const composition = { name: 'Web', layers: [webLink, background], duration: 30, loop: true };

function messageWith(channel: Partial<OutputChannel>, program: Partial<State['program']> = {}) {
  const { state } = openTestShell().shell;
  return programMessage({
    ...state,
    program: { ...state.program, graphicsCleared: true, ...program },
    outputs: { ...state.outputs, channels: [{ id: 'output-aux-4', label: 'Aux', feed: 'program', ...channel }] },
  });
}

const shown = (message: unknown, channel: string | null = 'output-aux-4', receiver: string | null = null) => {
  const read = readProgramMessage(structuredClone(message));
  return read && outputContent(read, { channel, receiver });
};

test.each<[string, Partial<OutputChannel>, object]>([
  ['Program', {}, { cue: psalm, graphicsCleared: true }],
  ['Program with the cue it follows', { contentCueId: loop.id }, { cue: loop, graphicsCleared: true }],
  ['Program when that cue was deleted', { contentCueId: 'gone' }, { cue: psalm }],
  [
    'the background alone on a clean feed, though graphics are cleared',
    { feed: 'clean' },
    { streamClean: true, graphicsCleared: false, programBackground: { id: 'live-program-background' } },
  ],
  ['the words alone on a stage feed', { feed: 'stage' }, { streamClean: false, programBackground: null }],
])('a channel shows %s', (_, channel, state) => expect(shown(messageWith(channel))?.state).toMatchObject(state));

test('with stage confidence off, stage feeds are black: also with content of their own, and on other computers', () => {
  const { outputChannels, channelCues, stageDisplay, ...content } = messageWith({});
  const off = messageWith({ feed: 'stage', content }, { stageDisplay: false });
  const relayed = readRelayReply(outputRelayMessage(openTestShell().shell.state.outputs, off));
  for (const message of [off, relayed]) {
    expect(shown(message)?.state.blackout).toBe(true);
    expect(shown(message, null, 'stage')?.state.blackout).toBe(true);
    expect(shown(message, null, 'program')?.state.blackout).toBe(false);
  }
  expect(shown({ ...off, stageDisplay: undefined })?.state.blackout).toBe(false);
});

test('content of its own stays while Program changes', () => {
  const { outputChannels, channelCues, stageDisplay, ...content } = messageWith({}, { graphicsCleared: false });
  expect(shown(messageWith({ content }, { liveCue: song }))?.state).toEqual(content);
});

test.each([
  ['stage', 'stage'],
  ['clean', 'clean'],
  ['other', 'program'],
  [null, 'program'],
])('a receiver of %s gets the feed %s', (receiver, feed) =>
  expect(shown(messageWith({}), null, receiver)?.feed).toBe(feed),
);

test.each([
  ['nothing', undefined],
  ['a text', 'Amazing Grace'],
  ['no cue', { ...messageWith({}), cue: null }],
])('a message of %s leaves the picture as it is', (_, message) => expect(readProgramMessage(message)).toBeUndefined());

test('what can be read of an odd message is shown', () => {
  const odd = {
    cue: { ...loop, composition: { ...composition, layers: [{ id: 'from another version' }, background] } },
    textFormat: 'large',
    masterEffects: { items: 3 },
    programBackground: {},
    outputChannels: [null, { id: 'output-aux', label: 'Aux', feed: 'clean', content: 7 }],
    channelCues: [1],
  };
  const read = readProgramMessage(odd);
  expect(read).toMatchObject({
    cue: { composition: { layers: [background] } },
    textFormat: { size: 58 },
    blackout: false,
  });
  expect(read?.outputChannels).toEqual([{ id: 'output-aux', label: 'Aux', feed: 'clean' }]);
  expect(readProgramMessage({ cue: { ...loop, composition: 'none' } })?.cue.content).toBe(loop.content);
  const endless = { cue: psalm, textFormat: { ...defaultTextFormat, size: Number.POSITIVE_INFINITY } };
  expect(readProgramMessage(endless)?.textFormat.size).toBe(58);
});

test('web pages reach the windows of this computer and no receiver', () => {
  const cue = { ...loop, composition };
  const { outputChannels, channelCues, ...content } = messageWith({}, { liveCue: cue });
  const message = messageWith({ content }, { liveCue: cue });
  const relayed = readRelayReply(structuredClone(outputRelayMessage(openTestShell().shell.state.outputs, message)));
  expect(message.cue.composition?.layers).toHaveLength(2);
  expect(relayed?.cue.composition?.layers).toEqual([background]);
  expect(relayed?.outputChannels[0]?.content?.cue.composition?.layers).toEqual([background]);
  expect(readRelayReply({ error: 'Sign in' })).toBeUndefined();
});

test('the stream follows Program when told so, with its own feed', () => {
  const { state } = openTestShell().shell;
  const channels = loadOutputChannels([
    { id: 'output-stream', label: 'Stream', feed: 'clean', contentCueId: 'follow-main' },
  ]);
  expect(channels.map(({ id }) => id)).toEqual(['output-stream', 'output-projection', 'output-aux']);
  const message = programMessage({ ...state, outputs: { ...state.outputs, channels } });
  expect(streamOutputContent(message)).toMatchObject({ cue: psalm, streamClean: true });
});

test('a console knows its last twenty relay ids', () => {
  let stored: unknown = 'damaged';
  for (let id = 1; id <= 21; id += 1) stored = withRelayId(stored, `relay-${id}`);
  expect([isOwnRelay(stored, 'relay-1'), isOwnRelay(stored, 'relay-2'), isOwnRelay(stored, 'relay-21')]).toEqual([
    false,
    true,
    true,
  ]);
});
