/*
 * Exercises what only the administrator may do: backups, new passwords, statistics and the shared
 * library. openAsOwner starts a service, signs in with the password the service left in its data
 * folder, and adds helpers for uploads and removals. The tests then act through the routes and
 * check the result as a customer or visitor sees it, or in the files on disk. Time passes only
 * where a test moves the clock.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { settings } from '../../../app/settings.ts';
import { readPackManifest } from '../../../app/shared/background-pack.ts';
import { desktopDownloads } from '../../../app/shared/desktop-downloads.ts';
import { openService } from '../testing/service.ts';

const DAY_MS = 86_400_000;
const LIBRARY = '/api/admin/shared-library';
const ruth = { action: 'create', email: 'ruth@church.test', name: 'Ruth', password: 'Hymns-1779' };

/**
 * Each test gets its own service and folder. The password file is trimmed, as a line break at its
 * end isn't part of the password.
 */
async function openAsOwner() {
  const service = await openService();
  const password = readFileSync(join(service.data, 'administrator-password.txt'), 'utf8').trim();
  const owner = service.browser();
  await owner.post('/api/admin-auth', { email: settings.administratorEmail, password });
  // The id that comes back is what a listing later names as its file or poster. Until then the
  // upload belongs to nothing.
  async function upload(content: string | Buffer): Promise<string> {
    const body = new Uint8Array(Buffer.from(content));
    return (await (await owner.fetch(`${LIBRARY}?action=upload`, { method: 'POST', body })).json()).id;
  }
  const remove = (what: object) => owner.fetch(LIBRARY, { method: 'DELETE', body: JSON.stringify(what) });
  return {
    ...service,
    owner,
    password,
    upload,
    remove,
    // Reads the folder anew at each call, so it shows what is on disk at that moment.
    files: () => readdirSync(join(service.data, 'shared-library')),
  };
}

test.each(['statistics?days=7', 'recovery', 'customer-auth', 'shared-library', 'fixture-community'])(
  'a customer gets nothing of %s',
  async (route) => {
    const { browser, password } = await openAsOwner();
    const customer = browser();
    await customer.post('/api/accounts', ruth);
    const path = `/api/admin/${route}`;
    // The customer even sends the right administrator's password. Without the administrator's
    // session it must not help, hence 401 for reading and for posting.
    expect([(await customer.get(path)).status, (await customer.post(path, { password })).status]).toEqual([401, 401]);
  },
);

test('the password is asked with each request, and wrong ones are counted', async () => {
  const { owner, password } = await openAsOwner();
  const ask = async (password: string) =>
    (await owner.post('/api/admin/recovery', { action: 'assets', password })).status;
  // Twelve right ones are more than the ten wrong ones allowed below, so this also proves that
  // right passwords don't use up the allowance.
  for (let count = 0; count < 12; count += 1) expect(await ask(password)).toBe(200);
  for (let count = 0; count < 10; count += 1) expect(await ask('guess')).toBe(403);
  // After ten wrong guesses even the right password is put off, so 429 tells nothing about whether
  // it was right.
  expect(await ask(password)).toBe(429);
});

// The first key lies in none of the stored folders and the second has a ".." in it, so both count
// as not there. The third exists, but its tag starts with its size, 7 bytes for "picture", and the
// one sent doesn't match.
test.each([
  ['administrator-password.txt', 404],
  ['uploads/../administrator-password.txt', 404],
  ['uploads/a.png', 409],
])('a backup’s part of %s under another tag is refused', async (key, status) => {
  const { owner, password, data } = await openAsOwner();
  writeFileSync(join(data, 'uploads', 'a.png'), 'picture');
  expect(
    (await owner.post('/api/admin/recovery', { action: 'asset-part', password, key, offset: 0, etag: '' })).status,
  ).toBe(status);
});

test('a request for a password shows until the issued link is used, which works once', async () => {
  const { owner, password, browser } = await openAsOwner();
  const customer = browser();
  await customer.post('/api/accounts', ruth);
  await customer.post('/api/customer-auth', { action: 'setup-request', email: ruth.email });
  const listed = async () => (await owner.get('/api/admin/customer-auth')).body.accounts;
  expect(await listed()).toMatchObject([{ email: ruth.email, requested_at: expect.stringMatching(/^2026/) }]);
  const wish = { email: ruth.email, password, verified: true, verificationNote: 'Spoke to her after the service' };
  // Without the confirmation the request fails before a note or link is made; all other fields are
  // the same as in the next one.
  expect((await owner.post('/api/admin/customer-auth', { ...wish, verified: false })).status).toBe(400);
  const { setupUrl } = (await owner.post('/api/admin/customer-auth', wish)).body;
  // The token stands after the # of the link, a part that browsers don't send to the server when
  // they open it.
  const token = new URLSearchParams(new URL(String(setupUrl)).hash.slice(1)).get('setup');
  const use = async () => (await customer.post('/api/accounts', { ...ruth, action: 'set-password', token })).status;
  // The second use starts only when the first has finished, so the 400 comes from a spent link and
  // not from two at once.
  expect([await use(), await use()]).toEqual([200, 400]);
  // The account stays in the list; only its request is cleared.
  expect(await listed()).toMatchObject([{ requested_at: '' }]);
});

test('visitors and downloads count once a day; consoles, outputs, bots and resumed downloads not at all', async () => {
  const { owner, browser, clock, data } = await openAsOwner();
  const { url } = desktopDownloads.windows;
  // The address of the download is also its path under releases, so its folders have to be made
  // first.
  mkdirSync(dirname(join(data, 'releases', url)), { recursive: true });
  writeFileSync(join(data, 'releases', url), 'installer');
  // The default makes a new browser at each call, so visits counted as one visitor can't owe it to
  // a shared cookie. Each answer is read to its end.
  const visit = async (path: string, headers = {}, who = browser()) =>
    (await who.fetch(path, { headers })).arrayBuffer();
  await visit('/', { referer: 'https://search.example/?q=private' });
  await visit('/');
  await visit('/', { 'user-agent': 'Somebot' });
  await visit('/?output=program');
  await visit('/', {}, owner);
  await visit(url, { range: 'bytes=3-', 'user-agent': 'resuming' });
  for (const _ of [1, 2]) await visit(url);
  // The next day by the world's clock, and still this one in New York.
  clock.now += 19 * 3_600_000;
  await visit('/');
  clock.now += DAY_MS;
  await visit('/');
  const { body } = await owner.get('/api/admin/statistics?days=7');
  // Seven days from 24 February end on 2 March. On 1 March three views count: the one from the
  // search page, the direct one and the one 19 hours later. The bot, the output and the owner
  // don't. With the view of 2 March, Direct has 3 and the search page 1; the two full downloads
  // count once.
  expect(body).toMatchObject({
    start: '2026-02-24',
    firstRecordedDay: '2026-03-01',
    sources: [
      { source: 'Direct', views: 3 },
      { source: 'search.example', views: 1 },
    ],
    daily: [
      ...Array(5).fill({ page_views: 0 }),
      { visitors: 1, page_views: 3, windows_downloads: 1 },
      { visitors: 1, page_views: 1 },
    ],
  });
});

/**
 * A size of 2 needs 2 × 2 × 2 = 8 rows, with red changing fastest. This table leaves each colour
 * as it is.
 */
const cube = `LUT_3D_SIZE 2\n${['0 0 0', '1 0 0', '0 1 0', '1 1 0', '0 0 1', '1 0 1', '0 1 1', '1 1 1'].join('\n')}\n`;

test('a LUT is checked, listed and served; its file stays as long as one listing has it', async () => {
  const { owner, browser, upload, remove, files, restart } = await openAsOwner();
  const [file, junk] = [await upload(cube), await upload('no table')];
  const publish = async (file: string) =>
    (await owner.post(LIBRARY, { kind: 'lut', name: 'W'.repeat(300), collection: 'Ours', file })).status;
  // The calls run in turn, so the two good ones become listings 1 and 2 of the same file. The
  // first two fail for having no table and for naming something that is no upload.
  expect([await publish(junk), await publish('../service.db'), await publish(file), await publish(file)]).toEqual([
    400, 404, 200, 200,
  ]);
  // Asks to drop both uploads, but the listed file must survive; only the junk goes. The restart
  // then shows that the listings don't live in memory alone.
  await remove({ uploads: [file, junk] });
  await restart();
  const listed = { name: 'W'.repeat(120), cubeSize: 2, url: `/shared-luts/${file}.cube` };
  expect((await browser().get('/api/shared-library')).body.luts).toMatchObject([listed, listed]);
  await remove({ id: '1' });
  expect(await (await browser().fetch(listed.url)).text()).toBe(cube);
  await remove({ id: '2' });
  expect(files()).toEqual([]);
});

test('backgrounds make a pack whose version rises, under keys that never return; what nobody took goes after a day', async () => {
  const { owner, browser, upload, remove, files, clock } = await openAsOwner();
  const pack = async () => readPackManifest((await browser().get('/shared-backgrounds/packs.json')).body)[0];
  async function publish() {
    // Just enough to pass as a video and a picture: the ftyp mark of an MP4 and the first bytes of
    // a JPEG. 400 hexadecimal digits make 200 bytes.
    const [file, poster] = [
      await upload('\0\0\0 ftyp'.padEnd(200)),
      await upload(Buffer.from('ffd8ff'.padEnd(400, '0'), 'hex')),
    ];
    await owner.post(LIBRARY, { kind: 'background', name: 'Dawn', collection: 'Ours', file, poster });
    return pack();
  }
  const forgotten = await upload('forgotten');
  const first = await publish();
  await remove({ id: '1' });
  expect(await pack()).toBeUndefined();
  const second = await publish();
  // Should the first pack be missing, Infinity makes the comparison fail instead of letting it
  // pass unnoticed.
  expect(second?.version).toBeGreaterThan(first?.version ?? Infinity);
  expect(second?.items[0]?.key).not.toBe(first?.items[0]?.key);
  clock.now += DAY_MS + 1;
  // This upload is what sets off the clearing. Three files remain: the second background, its
  // poster and this one.
  await upload('another');
  expect(files()).toHaveLength(3);
  expect(files()).not.toContain(forgotten);
});
