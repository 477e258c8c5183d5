import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { desktopForTests, startWithAccount } from './fixture.ts';

const desktop = await desktopForTests({
  async prepare(desktop) {
    await startWithAccount(desktop);
    await desktop.sendProgram();
    await desktop.console.open('Library');
  },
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
  const file = join(desktop.folder, 'doxology.cho');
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
  // A page lists only the first 250 things that it fetched, unless it is told to keep more.
  await console.evaluate('performance.setResourceTimingBufferSize(100_000)');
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
  // The helper programs are asked on loopback.
  const isOurs = (address: URL) => address.origin === origin || address.hostname === '127.0.0.1';
  expect(asked.filter((address) => !isOurs(new URL(address)))).toEqual([]);
});

test('words are copied and pasted by mouse', async () => {
  const { console } = desktop;
  await console.open('Library');
  await console.fill('Song title', 'Be Thou My Vision');
  for (const [field, entry] of [
    ['Song title', 'Select All Ctrl+A'],
    ['Song title', 'Copy Ctrl+C'],
    ['Song detail', 'Paste Ctrl+V'],
  ] as const) {
    await console.rightClick('textbox', field);
    await console.pick(entry);
  }
  const detail = () => console.evaluate(`document.querySelector('[aria-label="Song detail"]').value`);
  await expect.poll(detail).toContain('Be Thou My Vision');
});
