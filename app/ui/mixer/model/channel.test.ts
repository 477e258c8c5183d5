import { expect, test } from 'vitest';
import { buildChannelList, defaultAudioChannel } from './channel.ts';
import { defaultMixerLayout } from './default-layout.ts';
import { gainToMeterDb } from './master.ts';
import { validateRouting } from './routing.ts';

const counting = () => {
  let count = 0;
  return (prefix = 'id') => `${prefix}-${Math.floor(count++ / 2)}`;
};

test.each([
  ['nothing asked', 0, 0, 1],
  ['more than there can be', 3000, 0, 2048],
  ['two saved, and two added', 4, 2, 4],
])('a list of channels with %s', (_, count, savedCount, length) => {
  const saved = Array.from({ length: savedCount }, (_, index) => ({
    id: `audio-channel-${index}`,
    name: `Voice ${index}`,
  }));
  const channels = buildChannelList(count, saved, counting());
  expect(channels).toHaveLength(length);
  expect(new Set(channels.map(({ id }) => id)).size).toBe(length);
  expect(channels.slice(0, savedCount)).toMatchObject(saved);
});

test('a saved channel keeps what it has, whole', () => {
  expect(defaultAudioChannel(9, { armed: false, eq: [] })).toMatchObject({
    id: 'audio-channel-10',
    name: 'CH 10',
    color: '#ff7a90',
    eq: [],
  });
});

test.each([
  [1, 0],
  [0.001, -60],
  [0.0001, -70],
  [0, -70],
  [Number.NaN, -70],
])('a gain of %d reads %d dB', (gain, db) => expect(gainToMeterDb(gain)).toBeCloseTo(db));

test('a new project’s mixer can be routed, and a howl can’t', () => {
  const { routing } = defaultMixerLayout(() => 'id');
  expect(() => validateRouting(routing)).not.toThrow();
  const track = { ...routing.channels['audio-channel-1'], receives: { 'audio-channel-5': { level: 1, pre: false } } };
  const loop = { ...routing, channels: { ...routing.channels, 'audio-channel-1': track } };
  expect(() => validateRouting(loop)).toThrow('Audio routing loop: choose another source');
});
