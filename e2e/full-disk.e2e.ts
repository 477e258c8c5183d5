/*
 * Runs the program with its data on a small disk that the tests fill and empty, and checks that
 * Program, the workspace and the recordings come through. Preparation opens the disk and a sound
 * server before the program starts; the tests then share one desktop and run in order. Each makes
 * room again before it ends. The last one records without being asked for the microphone, because
 * the test before it has pressed Allow.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { desktopForTests, startWithAccount } from './fixture.ts';
import { until } from './patience.ts';
import { Film } from './peers/film.ts';
import { SmallDisk } from './peers/small-disk.ts';
import { openBoothSound, tone } from './peers/sound-server.ts';

/**
 * When no notice has come within this time, the last choice counts as saved.
 */
const SOON_MS = 5000;

let disk: SmallDisk;
const sound = await openBoothSound();
const desktop = await desktopForTests({
  async prepare(desktop) {
    // The disk has to take the place of the data folder before the program writes there, and
    // startInside has to be told before the start at the end of this step.
    disk = await SmallDisk.open(desktop.data, 900);
    desktop.startInside((start) => disk.enter(start));
    sound.play('Microphone', tone(1000, 0.1));
    desktop.connectSound(sound);
    // Downloads land in the desktop's folder, where the recording tests look for their films.
    writeFileSync(join(desktop.folder, 'user-dirs.dirs'), `XDG_DOWNLOAD_DIR="${desktop.folder}"\n`);
    await startWithAccount(desktop);
  },
});
afterAll(async () => void (await Promise.all([disk.close(), sound.close()])));

/** By choosing cues, which the console notes. The browser tidies its store now and then, and so finds room once more. */
async function fillUntilNothingIsSaved(...titles: readonly [string, string]): Promise<void> {
  const isTold = async () => (await desktop.console.words()).includes('Workspace could not be saved on this computer');
  // Turns a timeout into false, so that a cue which still found room leads to the next title and
  // does not fail the test.
  const isToldSoon = () =>
    until('the news', isTold, SOON_MS).then(
      () => true,
      () => false,
    );
  await until('the store to have no room', async () => {
    // Two titles in turn mean that no cue is chosen twice running, so each choice gives the
    // console something new to save.
    for (const title of titles) {
      await disk.fill();
      await desktop.choose(title);
      if (await isToldSoon()) return true;
    }
    return false;
  });
}

test('a console that is loaded again on a full disk has all its work, and changes nothing on Program', async () => {
  const { projector } = desktop;
  const onProgram = 'Wednesday Prayer Night';
  await desktop.choose('Prayer Night');
  await desktop.take();
  await desktop.sendProgram();
  await projector.reads(onProgram);
  // The take has to be stored before the disk fills, or the later start could rightly resume from
  // an older state.
  await expect.poll(() => desktop.leftOff('data.liveCue.title')).toBe('Prayer Night');
  // The browser closes the store with the first write that it has no room for.
  await fillUntilNothingIsSaved('Psalm 23:1-3', 'Welcome Loop');

  // An output that opens anew shows what is live, and not what could still be stored.
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await projector.reload();
  await projector.reads('Perfect submission');
  // Back to the cue that was stored while there was room, which the checks after the reloads look
  // for.
  await desktop.choose('Prayer Night');
  await desktop.take();
  await projector.reads(onProgram);

  await desktop.console.reload();
  await desktop.console.reads('Resumed Sunday Service');
  // Read once and not polled: Program must still show it now, not come back to it.
  expect(await projector.words()).toContain(onProgram);

  // What was given up for that is soon used up too.
  const isFull = async () => (await desktop.console.words()).includes('The disk of this computer is full');
  const isOpen = async () => (await desktop.console.words()).includes('Resumed Sunday Service');
  await until('a start that finds no room', async () => {
    await fillUntilNothingIsSaved('Blessed Assurance', 'Psalm 23:1-3');
    await desktop.console.reload();
    // A start ends on one of two screens. Waiting for either keeps a page that is still loading
    // from being taken for one that found room; if the workspace opened, another round fills the
    // disk again.
    await until('the console', async () => (await isFull()) || (await isOpen()));
    return isFull();
  });
  expect(await projector.words()).toContain(onProgram);
  await desktop.console.evaluate('document.fonts.ready.then(() => true)');
  await desktop.photograph('full-disk');

  // Nothing is reloaded after this, so the console has to notice the room and go on by itself.
  await disk.makeRoom();
  await desktop.console.reads('Resumed Sunday Service');
  expect(await projector.words()).toContain(onProgram);
});

/** How much of its recordings the disk has. */
const partsOnDisk = () =>
  desktop.console.evaluate<number>(`(async () => {
    const name = 'corvellan-local-recordings-v1';
    if (!(await indexedDB.databases()).some((one) => one.name === name)) return 0;
    const asked = indexedDB.open(name);
    await new Promise((resolve, reject) => Object.assign(asked, { onsuccess: resolve, onerror: reject }));
    const counted = asked.result.transaction('parts').objectStore('parts').count();
    await new Promise((resolve, reject) => Object.assign(counted, { onsuccess: resolve, onerror: reject }));
    asked.result.close();
    return counted.result;
  })()`);

test('a recording that meets a full disk is whole once there is room, also what was held in memory', async () => {
  const { console } = desktop;
  await console.open('Streaming');
  await console.press('Record Only');
  await console.press('Allow');
  await console.reads('Recording the internal Program output locally.');
  // One that is in memory alone would wait for no room.
  await until('the first of it on the disk', async () => (await partsOnDisk()) > 0);
  // Taken before the disk is filled, so the span up to the stop covers the time in which parts
  // could be held in memory alone.
  const from = Date.now();
  await disk.fill();
  await console.reads('The disk takes no more of the recording.');
  // In another workspace too.
  await console.open('Live');
  await console.reads('The disk takes no more of the recording.');
  await console.open('Streaming');
  // Stopped while the disk is still full: the end of the recording has to wait in memory too.
  await console.press('Stop Recording');
  const seconds = (Date.now() - from) / 1000;
  await console.reads('the recording waits for room');
  await desktop.photograph('full-disk-recording');
  await disk.makeRoom();
  await console.reads('Recording ready');
  await console.press('Download');
  await console.reads('Recording saved to your Downloads folder');
  const name = readdirSync(desktop.folder).find((one) => one.endsWith('.mp4')) ?? '';
  // If 20 seconds passed between filling and stopping, the film must be longer than 17. Losing
  // what was held in memory would leave it short.
  expect(await new Film(join(desktop.folder, name)).length()).toBeGreaterThan(seconds - 3);
});

test('a recording that was ready before a full disk ended the store is downloaded once there is room', async () => {
  const { console } = desktop;
  // The film of the test before is still in this folder and must not be taken for the new one.
  const before = new Set(readdirSync(desktop.folder));
  const parts = await partsOnDisk();
  await console.press('Record Only');
  await console.reads('Recording the internal Program output locally.');
  // The count covers the parts of earlier recordings as well: with 5 there already, this waits for
  // 8.
  await until('some of it on the disk', async () => (await partsOnDisk()) > parts + 2);
  await console.press('Stop Recording');
  await console.reads('Recording ready');
  await console.open('Live');
  // The recording is finished by now. It is the saving of cues that runs into the full disk and
  // ends the store.
  await fillUntilNothingIsSaved('Psalm 23:1-3', 'Welcome Loop');
  await disk.makeRoom();
  await console.open('Streaming');
  await console.press('Download');
  await console.reads('Recording saved to your Downloads folder');
  const name = readdirSync(desktop.folder).find((one) => one.endsWith('.mp4') && !before.has(one)) ?? '';
  expect(await new Film(join(desktop.folder, name)).length()).toBeGreaterThan(2);
});
