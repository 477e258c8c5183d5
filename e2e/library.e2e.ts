import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { Desktop } from './desktop.ts';

const folder = mkdtempSync(join(tmpdir(), 'library-'));
let desktop: Desktop;

beforeAll(async () => {
  desktop = await Desktop.open(folder);
  await desktop.start();
  await desktop.createAccount();
  await desktop.sendProgram();
  await desktop.console.open('Library');
});

afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') await desktop.photograph(`failed-${task.name.replaceAll(/\W+/g, '-')}`);
});

afterAll(async () => {
  await desktop.close();
  rmSync(folder, { recursive: true, force: true });
});

const doxology = `{title: Doxology}
[G]Praise God, from whom all [D]blessings flow;
Praise Him, all creatures here below;
Praise Him above, ye heavenly host;
Praise Father, Son, and Holy Ghost.
{soc}
All: [C]Amen, [G]amen
{eoc}`;

test('a song is imported, and paged on the projector', async () => {
  const { console, projector } = desktop;
  const file = join(folder, 'doxology.cho');
  writeFileSync(file, doxology);
  await console.giveFile('Import songs', file);
  await console.reads('1 songs imported');
  await console.press('Add to Playlist');
  await desktop.take();
  await projector.reads('Praise God, from whom all blessings flow;');
  await console.press('Next live lyric lines');
  await projector.reads('Amen, amen');
});

test('a passage is looked up and stepped into the next chapter, without internet', async () => {
  const { console, projector } = desktop;
  await console.fill('Bible reference', 'jn 3:35');
  await console.key('Enter');
  await console.reads('John 3:35 added to Playlist');
  await console.press('Next Bible verse');
  await console.reads('John 3:36 loaded');
  await desktop.take();
  await projector.reads('One who believes in the Son has eternal life');
  await console.press('Next live Bible verse');
  await projector.reads('Therefore when the Lord knew');
  await desktop.photograph('library');

  const asked = await console.evaluate<string[]>("performance.getEntriesByType('resource').map(({ name }) => name)");
  const origin = await console.evaluate<string>('location.origin');
  expect(asked).toContain(`${origin}/api/bible/passages/John%204%3A1?translation=web`);
  expect(asked.filter((address) => !address.startsWith(origin))).toEqual([]);
});
