import { expect, test } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { defaultStreamDestinations, normalizeStreamDestination } from '../model/default-destinations.ts';
import { applyBitrateToDestinations, streamDestinationProblem } from '../model/destination.ts';
import { shownDestinations } from '../model/streaming-state.ts';
import { changeStreaming } from './change-streaming.ts';
import { updateDestination } from './destinations.ts';

test.each([
  [' RTMPS://user:word@[::1]:443/app ', ' key ', ''],
  ['rtmp://live.example', 'key', ''],
  ['nonsense', ' ', 'missing stream key'],
  ['nonsense', 'RTMP://live.example/key', 'paste only the stream key in the stream key field'],
  ['rtmp://live.example/a b', 'a b', 'stream key contains whitespace'],
  ['rtmp://live.example/a b', 'key', 'server URL contains whitespace'],
  ['http://live.example/app', 'key', 'invalid RTMP URL'],
  ['rtmp:///app', 'key', 'invalid RTMP URL'],
  ['rtmp://live.example:99999/app', 'key', 'invalid RTMP URL'],
  ['rtmp://live.example:port/app', 'key', 'invalid RTMP URL'],
])('%s with the key “%s”: %s', (ingestUrl, streamKey, problem) => {
  expect(streamDestinationProblem(normalizeStreamDestination({ ingestUrl, streamKey }, 0))).toBe(problem);
});

test('a key confirms a destination only while it is sound; other edits leave that alone', () => {
  const { shell } = openTestShell();
  const connectedAfter = (fields: Parameters<typeof updateDestination>[3]) => {
    shell.run(updateDestination, 'stream-youtube', fields);
    return shell.state.streaming.destinations[0]?.connected;
  };
  expect(connectedAfter({ streamKey: 'key' })).toBe(true);
  expect(connectedAfter({ ingestUrl: 'https://live.example', connected: true })).toBe(false);
  expect(connectedAfter({ connected: true })).toBe(true);
  expect(connectedAfter({ name: 'Main' })).toBe(true);
});

test('a destination gets a card once somebody has a use for it', () => {
  const { shell } = openTestShell();
  const shown = () => shownDestinations(shell.state.streaming).map(({ platform }) => platform);
  expect(shown()).toEqual([]);
  const connections = { ...shell.state.streaming.connections, facebook: { connected: true } };
  shell.run(changeStreaming, { connections, configuringDestinationIds: ['stream-custom'] });
  shell.run(updateDestination, 'stream-tiktok', { enabled: true });
  shell.run(updateDestination, 'stream-twitch', { streamKey: 'key' });
  shell.run(updateDestination, 'stream-twitch', { connected: false });
  expect(shown()).toEqual(['facebook', 'tiktok', 'twitch', 'custom']);
});

test('one quality for all stays within what encoders take', () => {
  const applied = (settings: Parameters<typeof applyBitrateToDestinations>[1]) =>
    applyBitrateToDestinations(defaultStreamDestinations, settings);
  expect(applied({ videoBitrate: 500 })[4]).toMatchObject({ bitrate: 800, resolution: '720p' });
  expect(applied({ videoBitrate: 45_000, resolution: '4k' })[0]).toMatchObject({ bitrate: 30_000, resolution: '4k' });
  expect(applied({ resolution: '4k' })).toBe(defaultStreamDestinations);
});
