import { afterAll, expect, test } from 'vitest';
import { desktopForTests, startWithAccount } from './fixture.ts';
import { SmallDisk } from './peers/small-disk.ts';

let disk: SmallDisk;
const desktop = await desktopForTests({
  async prepare(desktop) {
    disk = await SmallDisk.open(desktop.data, 900);
    desktop.startInside((start) => disk.enter(start));
    await startWithAccount(desktop);
  },
});
afterAll(() => disk.close());

test('a console that is loaded again on a full disk has all its work, and changes nothing on Program', async () => {
  const { projector } = desktop;
  const onProgram = 'Wednesday Prayer Night';
  await desktop.choose('Prayer Night');
  await desktop.take();
  await desktop.sendProgram();
  await projector.reads(onProgram);
  await expect.poll(() => desktop.leftOff('data.liveCue.title')).toBe('Prayer Night');
  await disk.fill();
  // The browser closes the store with the first write that it has no room for.
  await desktop.choose('Psalm 23:1-3');
  await desktop.console.reads('Workspace could not be saved on this computer');

  await desktop.console.reload();
  await desktop.console.reads('Resumed Sunday Service');
  expect(await projector.words()).toContain(onProgram);

  // What was given up for that is soon used up too.
  await disk.fill();
  await desktop.choose('Blessed Assurance');
  await desktop.console.reads('Workspace could not be saved on this computer');
  await desktop.console.reload();
  await desktop.console.reads('The disk of this computer is full');
  expect(await projector.words()).toContain(onProgram);
  await desktop.console.evaluate('document.fonts.ready.then(() => true)');
  await desktop.photograph('full-disk');

  await disk.makeRoom();
  await desktop.console.reads('Resumed Sunday Service');
  expect(await projector.words()).toContain(onProgram);
});
