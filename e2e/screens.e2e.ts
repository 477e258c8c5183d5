/*
 * Checks on which display the output windows stand, by the window titles found on each screen of a
 * virtual desktop with three displays. Screen 0 holds the console, and screens 1 and 2 take the
 * feeds. The second test goes on from the first: it uses the screen that was named there and the
 * two displays that are left after the unplugging.
 */
import { expect, test } from 'vitest';
import { arrangeScreens } from './arrange-screens.ts';
import { desktopForTests } from './fixture.ts';

const sizes = [
  { width: 1600, height: 1000 },
  { width: 1280, height: 720 },
  { width: 1024, height: 768 },
];

const desktop = await desktopForTests({ screens: sizes });

/**
 * Polled, as windows come and go with a delay. Without titles it waits until the screen has no
 * window.
 */
const shows = (screen: number, ...titles: string[]) => expect.poll(() => desktop.windowsOn(screen)).toEqual(titles);

test('two screens show one feed, each on its display, until a display is unplugged', async () => {
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  const { console } = desktop;
  await console.open('Screens');
  await console.select('Display mode', 'Physical displays');
  await console.press('Detect physical displays');
  await console.reads('Displays detected. No output windows opened.');
  // The console's own display can't be chosen for output: its option is there but disabled.
  await expect(console.select('Physical display', '1600 x 1000 / Control display protected')).rejects.toThrow(
    'disabled',
  );

  // Markup in a name has to come out as plain letters, in the window title and on the button that
  // the next test presses.
  await console.fill('Screen name', '<b>Left</b>');
  await console.select('Physical display', '1280 x 720');
  await console.press('Identify selected display');
  await shows(1, 'Screen 1 - <b>Left</b>');
  await desktop.photograph('screens-identify');
  await console.press('Close screen windows');
  await shows(1);

  await console.select('This screen shows', 'Projection output');
  await console.press('Open assigned feed');
  await console.reads('Output window opened for');
  await console.press('Right Main');
  await console.select('This screen shows', 'Projection output');
  await console.select('Physical display', '1024 x 768');
  await console.press('Open assigned feed');
  await console.reads('Output window opened for');
  await shows(1, 'Stage confidence');
  await shows(2, 'Stage confidence');
  await desktop.venueScreen.reads('Perfect submission, perfect delight,');
  // They are not the channel's own window, which a snapshot would open again.
  expect(await console.evaluate('corvellanDesktop.outputs({ op: "capture" })')).toEqual([]);
  await desktop.photograph('screens');

  // Keeps the first two displays. The window on screen 1 closes too, though its display is still
  // there; the one on screen 0 stays.
  await arrangeScreens(desktop.screens.viewerSocket, desktop.screens.screens.slice(0, 2));
  await console.reads('Display configuration changed. Screen windows were closed');
  await shows(1);
  expect(await desktop.windowsOn(0)).toHaveLength(1);
});

test('a feed outlasts a change of console, and goes with the sign-out', async () => {
  const { console } = desktop;
  // The displays changed in the test before, so they are detected anew before a feed is opened.
  await console.press('Detect physical displays');
  await console.press('<b>Left</b>');
  await console.press('Open assigned feed');
  await console.reads('Output window opened for');

  // What another window says when it takes control.
  await console.evaluate('new BroadcastChannel("corvellan-console-v1").postMessage("control")');
  await console.press('Take control here');
  // After the change of control the feed is still open, but the console leaves the closing to the
  // operator.
  await console.reads('Close them manually before opening another feed.');
  await shows(1, 'Stage confidence');

  await desktop.signOut();
  await shows(1);
});
