import { expect, test } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import {
  defaultStreamDestinations,
  normalizeStreamDestination,
  readDestinations,
} from '../model/default-destinations.ts';
import { applyBitrateToDestinations, streamDestinationProblem } from '../model/destination.ts';
import { encoderSetupText } from '../model/setup-text.ts';
import { isFolded, shownDestinations } from '../model/streaming-state.ts';
import { applyEncoderPreset, changeStreaming, setVideoBitrate } from './change-streaming.ts';
import {
  addStreamDestination,
  changeDestinationPlatform,
  toggleDestinationCollapsed,
  updateDestination,
} from './destinations.ts';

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

test('an id that the encoder would refuse on going live is settled when the list is read', () => {
  const ids = ['Main hall', 'Main hall', '', 'stream-youtube'].map((id) => ({ id, platform: 'custom' }));
  const read = readDestinations.read(ids)?.map(({ id }) => id);
  expect(read).toEqual(['Main-hall', 'Main-hall-2', 'stream', 'stream-youtube']);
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

test('a destination that is set up is folded, but never under the hand that types its key', () => {
  const { shell } = openTestShell();
  const id = 'stream-youtube';
  const folded = () => {
    const { streaming } = shell.state;
    return streaming.destinations.some((destination) => destination.id === id && isFolded(streaming, destination));
  };
  shell.run(updateDestination, id, { streamKey: 'k' });
  expect(folded()).toBe(false);
  // The next start.
  shell.run(changeStreaming, { configuringDestinationIds: [] });
  expect(folded()).toBe(true);
  shell.run(updateDestination, id, { streamKey: 'key' });
  expect(folded()).toBe(true);
  for (const isFoldedThen of [false, true, false]) {
    shell.run(toggleDestinationCollapsed, id);
    expect(folded()).toBe(isFoldedThen);
  }
});

test('one quality for all stays within what encoders take', () => {
  const applied = (settings: Parameters<typeof applyBitrateToDestinations>[1]) =>
    applyBitrateToDestinations(defaultStreamDestinations, settings);
  expect(applied({ videoBitrate: 500 })[4]).toMatchObject({ bitrate: 800, resolution: '720p' });
  expect(applied({ videoBitrate: 45_000, resolution: '4k' })[0]).toMatchObject({ bitrate: 30_000, resolution: '4k' });
  expect(applied({ resolution: '4k' })).toBe(defaultStreamDestinations);
});

test('an added destination stands first, and keeps its card but not its key on another platform', () => {
  const { shell } = openTestShell();
  shell.run(updateDestination, 'stream-twitch', { streamKey: 'for Twitch' });
  shell.run(addStreamDestination, 'youtube');
  shell.run(changeDestinationPlatform, 'stream-twitch', 'tiktok');
  expect(shownDestinations(shell.state.streaming)).toMatchObject([
    { name: 'YouTube Live 2', enabled: true, latency: 'normal', resolution: '720p' },
    { id: 'stream-twitch', name: 'TikTok Live', streamKey: '', connected: false },
  ]);
  expect(encoderSetupText(shell.state.streaming, 'Live')).toMatch(/\/STREAM_KEY"\n.* \/ stream key missing$/);
});

test('every destination follows a preset, and a typed bit rate', () => {
  const { shell } = openTestShell();
  const formats = () => new Set(shell.state.streaming.destinations.map((one) => `${one.resolution} ${one.bitrate}`));
  shell.run(applyEncoderPreset, 'archive-master');
  expect(formats()).toEqual(new Set(['1080p 12000']));
  shell.run(setVideoBitrate, 50_000);
  expect(formats()).toEqual(new Set(['1080p 30000']));
  expect(shell.state.streaming.settings).toMatchObject({ videoBitrate: 30_000, fps: 60 });
});
