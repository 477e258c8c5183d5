import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openPlatformDouble } from '../testing/platform-double.ts';
import { openService } from '../testing/service.ts';
import type { PlatformApps } from './routes.ts';

const ruth = { action: 'create', email: 'ruth@example.org', name: 'Ruth', password: 'Sunday-2026' };

async function open(change: (apps: PlatformApps) => Partial<PlatformApps> = () => ({})) {
  const { apps, made, consent } = await openPlatformDouble();
  const service = await openService({ platforms: { ...apps, ...change(apps) } });
  const console = service.browser();
  await console.post('/api/accounts', ruth);
  /** The address at which the platform sends the system's browser back. */
  async function signIn(platform: string): Promise<string> {
    const { url } = (await console.post(`/api/${platform}/oauth/start`, {})).body;
    return (await fetch(String(url), { redirect: 'manual' })).headers.get('Location') ?? '';
  }
  return {
    ...service,
    made,
    consent,
    console,
    signIn,
    connect: async (platform: string) => fetch(await signIn(platform)),
    status: async (platform: string) => (await console.get(`/api/${platform}/oauth/status`)).body,
  };
}

test.each([
  ['youtube', { channelTitle: 'Grace' }],
  ['facebook', { accountName: 'Grace' }],
  ['tiktok', { accountName: 'Grace', scope: 'user.info.basic' }],
])('%s connects in a browser that has no session, and its tokens stay sealed', async (platform, who) => {
  const { signIn, status, restart, data, port } = await open();
  const back = await signIn(platform);
  expect(back).toContain(`http://localhost:${port()}/api/${platform}/oauth/callback?`);
  expect(await status(platform)).toEqual({ connected: false, signingIn: true });
  expect(await (await fetch(back)).text()).toContain('is connected');
  await restart();
  expect(await status(platform)).toMatchObject({ connected: true, ...who });
  expect(JSON.stringify(await status(platform)) + readFileSync(join(data, 'service.db'))).not.toContain('token-');
});

test('a way back counts once, for its own platform, and for ten minutes', async () => {
  const { signIn, status, clock } = await open();
  const refused = await signIn('youtube');
  const [late, foreign] = [await signIn('tiktok'), refused.replace('youtube', 'facebook')];
  const answers = [];
  for (const back of [foreign, refused.replace('code=granted', 'error=access_denied'), refused]) {
    answers.push((await fetch(back)).status);
  }
  clock.now += 601_000;
  expect([...answers, (await fetch(late)).status]).toEqual([400, 400, 400, 400]);
  for (const platform of ['youtube', 'facebook', 'tiktok'])
    expect(await status(platform)).toEqual({ connected: false });
});

test('without credentials a platform says what it lacks, and with wrong ones what the platform said', async () => {
  const { status, console, connect, browser } = await open(({ youtube: app }) => ({
    youtube: { ...app, clientSecret: '' },
    facebook: { ...app, clientSecret: '' },
    tiktok: { ...app, clientSecret: 'wrong' },
  }));
  expect(await status('youtube')).toEqual({ connected: false, missingConfig: true });
  expect(await status('facebook')).toEqual({ connected: false, missingClientSecret: true });
  expect((await console.post('/api/youtube/oauth/start', {})).status).toBe(409);
  expect(await (await connect('tiktok')).text()).toContain('TikTok refused: &lt;b&gt;Not allowed');

  const elsewhere = browser('10.0.0.66');
  await elsewhere.post('/api/accounts', { ...ruth, email: 'stranger@example.org' });
  expect((await elsewhere.post('/api/tiktok/oauth/start', {})).status).toBe(403);
});

test('a connection is one account’s, and a disconnect ends that one for good', async () => {
  const { console, browser, connect, status, restart } = await open();
  const [other, stranger] = [browser(), browser()];
  await other.post('/api/accounts', { ...ruth, email: 'naomi@example.org', name: 'Naomi' });
  await connect('youtube');
  await connect('tiktok');
  expect((await stranger.get('/api/youtube/oauth/status')).status).toBe(401);
  expect((await stranger.post('/api/youtube/oauth/disconnect', {})).status).toBe(401);
  expect((await other.post('/api/youtube/live/private', {})).body.error).toBe('Connect YouTube first');
  await other.post('/api/tiktok/oauth/disconnect', {});
  await console.post('/api/youtube/oauth/disconnect', {});
  await restart();
  expect([(await status('youtube')).connected, (await status('tiktok')).connected]).toEqual([false, true]);
});

test.each([
  ['youtube', 'YouTube', '/live/private'],
  ['facebook', 'Facebook', '/live/prepare'],
])('a sign-in at %s that has run out says what to do', async (platform, name, path) => {
  const { console, connect, consent } = await open();
  await connect(platform);
  consent.hasEnded = true;
  expect((await console.post(`/api/${platform}${path}`, { scheduleMode: 'now', confirm: true })).body.error).toBe(
    `${name} has ended this sign-in. Disconnect ${name}, then connect it again.`,
  );
});

test.each([
  ['unlisted', 'unlisted'],
  ['friends', 'private'],
])('a YouTube event that is to be %s is %s, and bound to its stream', async (visibility, privacyStatus) => {
  const { console, connect, made } = await open();
  await connect('youtube');
  const scheduledAt = '2026-04-05T08:00:00.000Z';
  const wish = { title: 'Easter', latency: 'ultra-low', visibility, scheduleMode: 'scheduled', scheduledAt };
  expect((await console.post('/api/youtube/live/private', wish)).body).toEqual({
    ingestUrl: 'rtmp://tube.test/live2',
    streamKey: 'tube-key',
    visibility: privacyStatus,
    watchUrl: 'https://www.youtube.com/watch?v=event',
  });
  expect(made).toMatchObject({
    liveBroadcasts: {
      snippet: { title: 'Easter', scheduledStartTime: scheduledAt },
      status: { privacyStatus, selfDeclaredMadeForKids: false },
      contentDetails: { enableAutoStart: true, latencyPreference: 'ultraLow' },
    },
    bind: { id: 'event', streamId: 'feed' },
  });
});

test('a Facebook event is made only on a Page where the account may post', async () => {
  const { console, connect, made } = await open();
  await connect('facebook');
  expect((await console.get('/api/facebook/pages')).body).toEqual({
    pages: [{ id: '7', name: 'Grace Church' }],
    missingPermissions: ['pages_read_engagement', 'pages_manage_posts'],
  });
  const prepare = (change = {}) =>
    console.post('/api/facebook/live/prepare', {
      pageId: '7',
      title: 'Easter',
      scheduleMode: 'now',
      confirm: true,
      ...change,
    });
  for (const change of [{ pageId: '8' }, { confirm: false }, { scheduleMode: 'scheduled' }]) await prepare(change);
  expect(made).toEqual({});
  expect((await prepare()).body).toEqual({
    ingestUrl: 'rtmps://book.test:443/rtmp',
    streamKey: 'FB-70?s=1',
    liveId: '70',
    pageName: 'Grace Church',
  });
  expect(made.live_videos).toMatchObject({ status: 'LIVE_NOW', title: 'Easter' });
});
