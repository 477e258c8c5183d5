/*
 * Runs `BackgroundPacks` against a service opened for each test, with a cache folder and a catalog
 * of one shipped background. `openPacks` sets this up and returns the means to publish other
 * packs, to spoil or record requests, and to start another instance on the same folder. Such a
 * second instance stands for a restart, since it knows just what the first one left on the disk.
 * The tests cover installing, replacing, failed downloads, damaged files and lists that must be
 * rejected.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openService } from '../../helpers/service/testing/service.ts';
import { MIB, packValid, type SharedBackground } from '../shared/background-pack.ts';
import { BackgroundPacks } from './background-packs.ts';
import { makeTinyDisk, mishaps, publish, sha256Of, wayTo } from './testing/download-service.ts';

/**
 * The word is repeated to fill 100,000 bytes, so two looks differ in their digest but not in their
 * size. With the 200 bytes of the poster a pack of one background has the 100,200 bytes expected
 * below.
 */
const video = (look: string) => Buffer.alloc(100_000, look);
const poster = Buffer.alloc(200, 'poster');

const background = (key: string, look: string): SharedBackground => ({
  key,
  name: key,
  collection: 'Calm',
  contentType: 'video/mp4',
  url: `/shared-backgrounds/${key}.mp4`,
  poster: `/shared-backgrounds/${key}.jpg`,
  size: video(look).length,
  sha256: sha256Of(video(look)),
  posterSize: poster.length,
  posterSha256: sha256Of(poster),
});

const shipped = background('01-water', 'blue');
const pack = { id: 'seasons', name: 'Seasons', version: 1, items: [background('13-snow', 'white')] };

async function openPacks() {
  const service = await openService();
  const [root, catalogFile] = [join(service.folder, 'cache'), join(service.folder, 'catalog.json')];
  publish(catalogFile, JSON.stringify([shipped]));
  const way = wayTo(service.port());
  const list = (...packs: unknown[]) =>
    publish(join(service.packs, 'packs.json'), JSON.stringify({ schema: 1, packs }));
  // Publishes the files before the list that names them. The same key with another look gives the
  // same addresses with other digests.
  const offer = (version: number, key: string, look: string) => {
    publish(join(service.packs, `${key}.mp4`), video(look));
    publish(join(service.packs, `${key}.jpg`), poster);
    list({ ...pack, version, items: [background(key, look)] });
  };
  const start = async (enabled = true) => {
    const packs = new BackgroundPacks({ root, catalogFile, enabled, service: way.service });
    await packs.check();
    return packs;
  };
  offer(1, '13-snow', 'white');
  return { root, way, list, offer, start };
}

test('a pack is offered, fetched once, and there without the service', async () => {
  const { start, way } = await openPacks();
  const packs = await start();
  expect(packs.status()).toMatchObject({ count: 1, online: true, available: [{ count: 1, bytes: 100_200 }] });
  // Not awaited, so that the second call comes while the first is under way. The first sets its
  // progress before it waits for the disk, and the second finds it.
  const downloading = packs.download('seasons');
  await expect(packs.download('seasons')).rejects.toThrow('A background pack is already downloading');
  expect(await downloading).toMatchObject({ count: 2, available: [], progress: undefined });

  // Forgets the requests so far. The repeated download and the start with the service disabled
  // must then add none.
  way.asked.length = 0;
  await packs.download('seasons');
  const offline = await start(false);
  const file = await offline.localFile('/shared-backgrounds/13-snow.mp4', sha256Of(video('white')));
  expect(readFileSync(file ?? '').equals(video('white'))).toBe(true);
  expect(way.asked).toEqual([]);
});

test('a new version replaces a background, shows that use an older one keep it, and no older pack comes back', async () => {
  const { start, offer } = await openPacks();
  const packs = await start();
  // `entries` counts from 0, so green is offered as version 1 and grey as version 2, both under
  // the key of the shipped background.
  for (const [version, look] of ['green', 'grey'].entries()) {
    offer(version + 1, shipped.key, look);
    await packs.check();
    await packs.download('seasons');
  }
  expect(packs.catalog().map(({ url }) => url)).toEqual([`${shipped.url}?background=${sha256Of(video('grey'))}`]);
  const older = await packs.localFile(shipped.url, sha256Of(video('green')));
  expect(readFileSync(older ?? '').equals(video('green'))).toBe(true);
  // Without a digest the shipped file has precedence, and `undefined` says that no downloaded one
  // is to be used.
  expect(await packs.localFile(shipped.url, null)).toBeUndefined();
  expect(packs.bundledVersion(shipped.url, shipped.sha256)).toBe(true);

  // Green differs from the grey now in the catalog, so it would count as new. It is left out
  // because version 2 of the pack is installed.
  offer(1, shipped.key, 'green');
  expect((await packs.check()).available).toEqual([]);
});

test.each([
  ['breaksOff', 'Download failed. Your existing backgrounds are preserved.'],
  ['changesAByte', 'Background verification failed'],
  ['tellsAnotherLength', 'Background size differs from its manifest'],
  ['goesOn', 'Download exceeds size limit'],
  ['redirects', 'A background download was unavailable'],
] as const)('a download that %s changes nothing', async (mishap, error) => {
  const { start, offer, way, root } = await openPacks();
  await (await start()).download('seasons');
  offer(2, '13-snow', 'blue');
  // Started before the mishap is set, because its check asks the same service and would suffer
  // from it too.
  const packs = await start();
  const before = [readdirSync(root), packs.catalog()];
  way.mishap = mishaps[mishap];
  await expect(packs.download('seasons')).rejects.toThrow(error);
  expect([readdirSync(root), packs.catalog()]).toEqual(before);
  expect(packs.status()).toMatchObject({ error, progress: undefined });

  // A missing length is no failure: size and digest are still checked on the bytes. The success
  // also clears the error of the failed attempt.
  way.mishap = mishaps.tellsNoLength;
  expect(await packs.download('seasons')).toMatchObject({ available: [], error: '' });
});

test('a full disk is called so, and gets its room back', async ({ skip }) => {
  const { start, root } = await openPacks();
  // Skipped where no such small disk can be made.
  skip(!makeTinyDisk(root));
  await expect((await start()).download('seasons')).rejects.toThrow('The disk is full.');
  expect(readdirSync(root)).toEqual([]);
});

test.each([
  ['changed', (file: string) => writeFileSync(file, video('black'))],
  [
    'a link that leads out',
    (file: string) => {
      // From `cache/<dir>/13-snow.mp4` three steps up lead beside the cache folder. The bytes stay
      // right, so it is the place alone that makes the file unfit.
      const outside = join(file, '../../../outside');
      renameSync(file, outside);
      symlinkSync(outside, file);
    },
  ],
])('a pack with a file that is %s is offered again, and what a killed download left is gone', async (_, damage) => {
  const { start, root } = await openPacks();
  const packs = await start();
  await packs.download('seasons');
  damage((await packs.localFile('/shared-backgrounds/13-snow.mp4', null)) ?? '');
  mkdirSync(join(root, 'pending-left'));
  // One background is left, the shipped one: a single bad file drops its whole pack.
  expect((await start()).status()).toMatchObject({ count: 1, available: [{ id: 'seasons' }] });
  expect(readdirSync(root)).not.toContain('pending-left');
});

test.each([
  ['one id twice', [pack, { ...pack, items: [shipped] }]],
  ['one background twice', [pack, { ...pack, id: 'other' }]],
  ['an address of its own', [{ ...pack, items: [{ ...shipped, url: '/shared-backgrounds/../index.json' }] }]],
])('a list with %s fails the check', async (_, listed) => {
  const { start, list } = await openPacks();
  const packs = await start();
  list(...listed);
  await expect(packs.check()).rejects.toThrow('Could not check for background packs.');
  // The earlier check had succeeded, so `online` has to change back to false.
  expect(packs.status()).toMatchObject({ count: 1, online: false });
});

test('a pack holds 512 MiB, and not a byte more', () => {
  // 16 items of 31 MiB and a 1 MiB poster each make 16 × 32 = 512 MiB. One more byte in the first
  // poster passes the limit.
  const items = (posterSize: number) =>
    Array.from({ length: 16 }, (_, index) => ({
      ...background(`${index + 10}-large`, 'x'),
      size: 31 * MIB,
      posterSize: index === 0 ? posterSize : MIB,
    }));
  expect(() => packValid({ ...pack, items: items(MIB) })).not.toThrow();
  expect(() => packValid({ ...pack, items: items(MIB + 1) })).toThrow('Background pack too large');
});
