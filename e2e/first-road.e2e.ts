/*
 * Leads one desktop through a service and its mishaps: signing in, a busy console, an unplugged
 * screen, a dead host, stray keys, a closed window and a dead browser. The tests share that
 * desktop and build on each other in order: the account and the projector window of the first
 * serve those after it, and the last one starts the program that the one before has ended. What
 * the audience gets is checked by the words on the projector, by comparing its screen with its
 * page, and by the longest gap between its frames.
 */
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { arrangeScreens } from './arrange-screens.ts';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests({
  async prepare(desktop) {
    // The values go into the console's own database, so the program has to run before they can be
    // kept. The account is left to the first test.
    await desktop.start();
    // Two pictures of the projector can be compared only while its background stands still.
    await desktop.keep({ 'corvellan-halvane-live-background': { params: { speed: 0 } } });
  },
});

/**
 * Sets the longest pause back to 0 and measures the gaps between animation frames inside the
 * projector's page. The numbers live in its window, so they are lost if that page is loaded again.
 */
const watchFrames = () =>
  desktop.projector.evaluate(`{
    let last = performance.now();
    window.longestPause = 0;
    const look = (now) => {
      window.longestPause = Math.max(window.longestPause, now - last);
      last = now;
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  }`);

/** The longest time in milliseconds for which the projector's picture stood still since `watchFrames`. */
const longestPause = () =>
  desktop.projector.evaluate<number>(`new Promise((resolve) => {
    requestAnimationFrame(() => requestAnimationFrame(() => resolve(window.longestPause)));
  })`);

/** For somebody in the audience: some 15 frames. A build machine paints without a graphics card. */
const NOTICEABLE_MS = 250;

test('a newcomer signs in, takes a song, and its words fill the projector', async () => {
  await desktop.createAccount();
  await desktop.signOut();
  await desktop.signIn();
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await desktop.sendProgram();
  await desktop.projector.reads('Perfect submission, perfect delight,');
  // A message may still lie over the projector just after it has opened, so the comparison is
  // repeated until no point differs.
  await expect.poll(() => desktop.disturbances(), { timeout: 3000 }).toBe(0);
  await desktop.photograph('first-road');
});

test('the projector moves on while the console is busy', async () => {
  // The console spins for 1500 ms and the call returns only after that. A projector that had to
  // wait for it would show a gap of about 1500 ms, far above the 250 allowed.
  const pauseWhileBusy = async () => {
    await watchFrames();
    await desktop.console.evaluate('for (const end = performance.now() + 1500; performance.now() < end; );');
    return longestPause();
  };
  // A build machine may hold the projector up by itself, but hardly each time.
  await expect.poll(pauseWhileBusy).toBeLessThan(NOTICEABLE_MS);
});

test('while a projector is unplugged the console stays free, and Program is back with it', async () => {
  const { viewerSocket, screens } = desktop.screens;
  await arrangeScreens(viewerSocket, screens.slice(0, 1));
  await desktop.console.reads('The display of Program is gone');
  // A window as wide as the whole first screen fails here, and so does a missing screen, since no
  // width is below 0.
  await expect.poll(() => desktop.projector.evaluate('outerWidth')).toBeLessThan(screens[0]?.width ?? 0);
  await arrangeScreens(viewerSocket, screens);
  await desktop.console.reads('Program sent to');
  await expect.poll(() => desktop.disturbances()).toBe(0);
});

test('the host dies: the words stay, and the console works again', async () => {
  const pauseAtCrash = async () => {
    await watchFrames();
    desktop.kill('host');
    await desktop.projector.reads('Perfect submission, perfect delight,');
    expect(await desktop.disturbances()).toBe(0);
    // The round ends only when the console gets a status again, so a repeated round does not kill
    // a host that is still coming up.
    await expect.poll(() => desktop.console.evaluate('corvellanDesktop.status()')).toHaveProperty('encoder');
    return longestPause();
  };
  await expect.poll(pauseAtCrash).toBeLessThan(NOTICEABLE_MS);

  await desktop.choose('Psalm 23:1-3');
  await desktop.take();
  await desktop.projector.reads('Yahweh is my shepherd');
});

test('neither a slip of the finger nor a link takes the console away', async () => {
  // A mark on the window is gone after a reload or a move to another address, so finding it at the
  // end proves that the page is still the same.
  await desktop.console.evaluate('window.isSame = true');
  for (const keys of ['F5', 'ctrl+r', 'ctrl+w', 'alt+Left']) await desktop.pressKeys(keys);
  await desktop.console.evaluate("location.href = 'http://corvellan.internal/'; open('http://corvellan.internal/');");
  await desktop.choose('Blessed Assurance');
  expect(await desktop.console.evaluate('window.isSame')).toBe(true);
});

test('a closed console works on, and a second start shows it again', async () => {
  await desktop.closeConsole();
  await desktop.console.reads('start Corvellan again to bring the window back');
  await desktop.console.press('Hide window');
  await expect.poll(() => desktop.showsConsole()).toBe(false);
  await desktop.choose('Prayer Night');
  await desktop.take();
  await desktop.projector.reads('Wednesday Prayer Night');

  const second = desktop.launch();
  // Exit code 0 and no signal: the second start ends by itself and leaves the work to the running
  // program.
  expect(await once(second, 'exit')).toEqual([0, null]);
  await expect.poll(() => desktop.showsConsole()).toBe(true);
});

test('Ctrl+C ends the program and all that it started', async () => {
  expect(await desktop.quit()).toBe(0);
  await expect.poll(() => desktop.processes()).toEqual([]);
});

test('the browser dies: after the next start everything is back', async () => {
  await desktop.start();
  await desktop.choose('Psalm 23:1-3');
  await desktop.take();
  await desktop.sendProgram();
  await desktop.projector.reads('Yahweh is my shepherd');
  // The browser may die only once the cue is on the disk, or the next start would have nothing to
  // bring back.
  await expect.poll(() => desktop.leftOff('data.liveCue.title')).toBe('Psalm 23:1-3');
  desktop.kill('browser');
  await desktop.closeLastWord();
  expect(await desktop.ended()).toBe(1);

  await desktop.start();
  expect(await desktop.isSignedIn()).toBe(true);
  // The window is asked for again, but no cue is chosen or taken: the words come from what was
  // kept.
  await desktop.sendProgram();
  await desktop.projector.reads('Yahweh is my shepherd');
});
