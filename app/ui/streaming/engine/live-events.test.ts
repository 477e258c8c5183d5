import { expect, test, vi } from 'vitest';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { openTestProduction } from '../../testing/production.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { takeConnection } from '../operations/connections.ts';
import { updateDestination } from '../operations/destinations.ts';
import { liveEvents } from './live-events.ts';
import { platformSignIn } from './platform-sign-in.ts';

const event = { ingestUrl: 'rtmp://new.test/live', streamKey: 'new', pageName: 'Grace' };
const preparations = { youtube: 'prepareYouTubeLive', facebook: 'prepareFacebookLive' } as const;

function open(platform: keyof typeof preparations, reply: object = event) {
  const { shell, engines } = openTestProduction([], { fetch: async () => Response.json(reply) });
  const id = `stream-${platform}`;
  shell.run(takeConnection, platform, { connected: true });
  shell.run(updateDestination, id, { enabled: true, streamKey: 'old', facebookPageId: '7' });
  return {
    shell,
    prepare: () => engines.get(liveEvents)[preparations[platform]](id),
    destination: () => shell.state.streaming.destinations.find((one) => one.id === id),
  };
}

test.each([
  ['youtube', true],
  ['facebook', false],
] as const)('a %s event gives its destination a server and a key, and leaves it on: %s', async (platform, enabled) => {
  const { prepare, destination } = open(platform);
  await prepare();
  expect(destination()).toMatchObject({ ingestUrl: event.ingestUrl, streamKey: 'new', connected: true, enabled });
});

test.each([
  ['youtube', 'before'],
  ['youtube', 'meanwhile'],
  ['facebook', 'before'],
] as const)('no %s event takes the place of one that went on air %s', async (platform, when) => {
  const { shell, prepare, destination } = open(platform);
  shell.run(changeStreaming, { live: when === 'before' });
  const prepared = prepare();
  shell.run(changeStreaming, { live: true });
  await prepared;
  expect(destination()?.streamKey).toBe('old');
  expect(shell.state.streaming).toMatchObject({ preparingIds: [], status: expect.stringMatching(/^Turn off this/) });
});

test('a reply without a key changes nothing', async () => {
  const { shell, prepare, destination } = open('youtube', { ingestUrl: event.ingestUrl });
  const before = destination();
  await prepare();
  expect(destination()).toBe(before);
  expect(shell.state.streaming.status).toBe('YouTube did not return an ingest URL and stream key');
});

test('a sign-in happens in the system’s browser, and the console hears of its end by itself', async () => {
  let status: object = { connected: false, signingIn: true };
  const openPlatformSignIn = vi.fn(async () => {
    status = { connected: true, accountName: 'Grace' };
  });
  const { shell, engines } = openTestProduction([], {
    fetch: async (path) => Response.json(String(path).endsWith('start') ? { url: 'https://sign-in.test/?a' } : status),
    bridge: { openPlatformSignIn } as Partial<DesktopBridge> as DesktopBridge,
  });
  await engines.get(platformSignIn).connect('tiktok');
  expect(openPlatformSignIn.mock.calls).toEqual([['https://sign-in.test/?a']]);
  await expect.poll(() => shell.state.streaming.status).toBe('TikTok connected: Grace');
});
