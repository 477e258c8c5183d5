/*
 * `PlatformAccounts` is tested against a service that answers as each test wishes. `open` first
 * connects all platforms with good replies; a test then replaces `service.answer` and looks at the
 * streaming state. Together the tests fix what may change that state: a readable status does, a
 * failed one leaves the connection as it was known, a disconnect counts only once confirmed, and a
 * reply asked for before a disconnect is dropped.
 */
import { expect, test } from 'vitest';
import { connectablePlatformKeys } from '../../../shared/connectable-platforms.ts';
import { openTestProduction } from '../../testing/production.ts';
import { openTestShell } from '../../testing/shell.ts';
import { streaming } from '../index.ts';
import { updateDestination } from '../operations/destinations.ts';
import { PlatformAccounts } from './platform-accounts.ts';

/**
 * An answer may be a promise, so that a test can hold a reply back and decide when it arrives.
 */
type Answer = (path: string) => Response | Promise<Response>;

const pages = [{ id: '1', name: 'Grace Church' }];
/**
 * Paths that end in `pages` need their own record, because a check that finds Facebook connected
 * goes on to load its Pages.
 */
const allConnected: Answer = (path) => Response.json(path.endsWith('pages') ? { pages } : { connected: true });

/** Connected everywhere, with a key for each platform. From then on the service answers as it is told. */
async function open() {
  const { shell } = openTestShell();
  const service = { answer: allConnected };
  // `service.answer` is looked up at each request, so replacing it affects later requests and not
  // those already under way.
  const accounts = new PlatformAccounts(shell, async (path) => service.answer(String(path)));
  for (const { id } of shell.state.streaming.destinations) shell.run(updateDestination, id, { streamKey: 'key' });
  // Awaited to the end, Facebook's Pages included, so that no reply from the setup arrives in the
  // middle of a test.
  await Promise.all(connectablePlatformKeys.map((platform) => accounts.check(platform)));
  return { accounts, service, now: () => shell.state.streaming };
}

// Nobody calls `check` here: the engines of `streaming` have to ask by themselves once the
// production is open. The replies come later, hence the poll.
test('all three are checked at the start', async () => {
  const { shell } = openTestProduction([streaming], { fetch: async (path) => allConnected(String(path)) });
  const connected = { connected: true };
  await expect
    .poll(() => shell.state.streaming)
    .toMatchObject({
      connections: { youtube: connected, facebook: connected, tiktok: connected },
      facebookPages: { pages },
    });
});

test.each([
  ['youtube', { connected: true, channelTitle: 'Grace' }, 'YouTube connected: Grace'],
  ['youtube', { connected: false, missingConfig: true }, 'YouTube API credentials need to be added'],
  [
    'facebook',
    { connected: false, missingConfig: true, missingClientSecret: true },
    'Facebook App Secret is needed to finish account connection',
  ],
  ['tiktok', { connected: true }, 'TikTok connected: account ready'],
  ['tiktok', { connected: false, missingConfig: true }, 'TikTok client key and secret need to be added'],
] as const)('%s tells %j', async (platform, reply, status) => {
  const { accounts, service, now } = await open();
  service.answer = () => Response.json(reply);
  // Without `isUnasked` the outcome is told in the status line, which is what these rows compare.
  await accounts.check(platform);
  expect(now().status).toBe(status);
});

// The last column lists the destinations still marked as connected afterwards. TikTok keeps its
// own even when its account is disconnected, unlike YouTube and Facebook.
test.each([
  ['youtube', 'YouTube', ['facebook', 'tiktok', 'twitch']],
  ['facebook', 'Facebook', ['youtube', 'tiktok', 'twitch']],
  ['tiktok', 'TikTok', ['youtube', 'facebook', 'tiktok', 'twitch']],
] as const)('a disconnect of %s counts only when the service has let go', async (platform, name, stillConfirmed) => {
  const { accounts, service, now } = await open();
  const before = now();
  // No network, an error from the service, and a page with status 200 from something in between.
  // The last looks like success by its status alone, and fails only because its body is no record.
  for (const failure of [
    () => Promise.reject(new TypeError('Offline')),
    () => Response.json({ error: 'Broken' }, { status: 500 }),
    () => new Response('<p>Sign in to this network</p>'),
  ]) {
    service.answer = failure;
    await accounts.disconnect(platform);
    // Compared as a whole: apart from the status line, a failed disconnect may change nothing.
    expect(now()).toEqual({ ...before, status: `${name} could not be disconnected. Try again when online.` });
  }

  // Only the exact path succeeds, so a request to any other would show as a failure. The empty
  // record is enough as confirmation.
  service.answer = (path) => Response.json({}, { status: path === `/api/${platform}/oauth/disconnect` ? 200 : 404 });
  await accounts.disconnect(platform);
  expect(now().status).toBe(`${name} disconnected`);
  expect(now().connections).toEqual({ ...before.connections, [platform]: { connected: false } });
  expect(now().destinations.flatMap((one) => (one.connected ? [one.platform] : []))).toEqual(stillConfirmed);
});

test('a status that can’t be read keeps what was known, until it can', async () => {
  const { accounts, service, now } = await open();
  service.answer = () => Response.json({ error: 'Sign in' }, { status: 401 });
  await accounts.check('tiktok');
  // The connection stays `true` beside the error. The next good reply replaces the whole record,
  // and the error goes with it.
  expect(now().connections.tiktok).toEqual({ connected: true, error: 'Could not check TikTok connection' });
  service.answer = allConnected;
  await accounts.check('tiktok');
  expect(now().connections.tiktok).toEqual({ connected: true });
});

test('what was asked before a disconnect brings back neither the connection nor its Pages', async () => {
  const { accounts, service, now } = await open();
  const held: (() => void)[] = [];
  // Each request leaves a function in `held` that answers it later. The disconnect gets its own
  // answer at once and so overtakes both.
  service.answer = (path) => new Promise((resolve) => held.push(() => resolve(allConnected(path))));
  const late = [accounts.check('facebook'), accounts.loadFacebookPages()];
  service.answer = () => Response.json({});
  await accounts.disconnect('facebook');
  for (const answer of held) answer();
  await Promise.all(late);
  // Shows that both requests were really waiting; with none held, the checks below would pass
  // without testing anything.
  expect(held).toHaveLength(2);
  expect(now().connections.facebook).toEqual({ connected: false });
  // `loading` has to be false although the late reply, which would have ended it, was dropped.
  // Left at true, it would make `loadFacebookPages` return early from then on.
  expect(now().facebookPages).toEqual({ pages: [], status: 'Facebook disconnected', loading: false });
});
