/*
 * Plays several builds against one temporary shelf, with real folders and short waits that fix who
 * finishes first. Folder times are set back by hand, so a day of disuse needs no waiting.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { keepFolder, keptFolder } from './kept-folder.mjs';

test('builds at the same time leave each other’s work alone, and only what is long unused goes', async () => {
  const shelf = mkdtempSync(join(tmpdir(), 'kept-folder-'));
  onTestFinished(() => rmSync(shelf, { recursive: true }));
  // In seconds, as `utimesSync` takes them: 90,000 s is 25 hours, just over the limit of 24.
  const yesterday = Date.now() / 1000 - 90_000;
  for (const name of ['forgotten', 'used']) {
    mkdirSync(join(shelf, name));
    utimesSync(join(shelf, name), yesterday, yesterday);
  }
  // Asking for the folder renews its time, which saves it from the clean-up below.
  expect(await keptFolder(join(shelf, 'used'))).toBe(join(shelf, 'used'));
  expect(await keptFolder(join(shelf, 'new'))).toBeUndefined();

  const build = (recipe: string, ms: number) =>
    keepFolder(join(shelf, recipe), async (unfinished) => {
      await wait(ms);
      writeFileSync(join(unfinished, 'made'), `after ${ms}`);
    });
  // The build of 60 ms finds `new` already filled, so its rename fails and the first result stays.
  await Promise.all([build('new', 10), build('new', 60), build('other', 110)]);
  expect(readdirSync(shelf).sort()).toEqual(['new', 'other', 'used']);
  expect(readFileSync(join(shelf, 'new', 'made'), 'utf8')).toBe('after 10');

  const failing = keepFolder(join(shelf, 'failed'), () => Promise.reject(new Error('no room')));
  await expect(failing).rejects.toThrow('no room');
  // The failed build has removed its unfinished folder too.
  expect(readdirSync(shelf)).toHaveLength(3);
});
