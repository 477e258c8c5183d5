/*
 * Finds, dims, unplugs and reconnects two simulated lamps on a venue network of their own, with
 * the program started inside the booth's side of it. `lamps` both sets the lamps up and reads
 * their state, so that what the page claims is compared with what a lamp has received.
 */
import { expect, onTestFinished, test } from 'vitest';
import { desktopForTests, startWithAccount } from './fixture.ts';
import { openLamps } from './peers/lamps/stage.ts';
import { needs } from './peers/needs.ts';
import { openVenueNetwork } from './peers/network.ts';

/**
 * Prepares nothing, because the program may start only after the network exists and `startInside`
 * has been told of it.
 */
const desktop = await desktopForTests({ prepare: async () => {} });
const [strip, bulb] = ['10.77.0.11', '10.77.0.12'];

test('a WLED and a LIFX lamp are found and dimmed, and outlast a visit to Live', async (context) => {
  needs(context, 'root', 'a network namespace');
  const network = await openVenueNetwork();
  // Vitest runs these in reverse order, so the lamps close before their network.
  onTestFinished(network.close);
  const { call: lamps, peer } = await openLamps(network.stage);
  onTestFinished(() => peer.close());
  await lamps('wled', strip, 'a1b2c3d4e5f6', 'Balcony');
  await lamps('lifx', bulb, 'd073d5000001', 'Foyer');

  desktop.startInside((start) => network.booth.enter(start));
  await startWithAccount(desktop);
  const desk = desktop.console;
  await desk.open('Lighting Control');
  await desk.open('Smart Lights');
  // With the `s` flag the dot crosses line ends, so the unwanted words may stand nowhere in the
  // page.
  await expect.poll(() => desk.words()).toMatch(/^(?!.*Connect an updated).*No local lights added yet/s);
  await desk.press('Add Smart Light');
  for (const name of ['Balcony', 'Foyer']) {
    await desk.press(`Connect ${name}`);
    await desk.reads(`${name} connected.`);
  }
  await desk.press('Close setup');

  await desk.slide('Balcony local brightness', 20);
  await desk.slide('Foyer local brightness', 40);
  await desk.open('Live');
  await desk.open('Lighting Control');
  // Moving the slider sends nothing: the lamp still has 128 until Apply.
  expect(await lamps('state', strip)).toMatchObject({ bri: 128 });
  await desk.press('Apply to Balcony');
  await desk.reads('Light command acknowledged and current state read back.');
  // 20 % of 255 is 51. The other lamp counts to 65,535, where 40 % is 26,214.
  expect(await lamps('state', strip)).toMatchObject({ on: true, bri: 51 });
  await desk.press('Apply to Foyer');
  await expect.poll(() => lamps('state', bulb)).toMatchObject({ brightness: 26_214, hue: 21_845, power: 65_535 });
  await desktop.photograph('smart-lights');

  await lamps('unplug', strip);
  await desk.slide('Balcony local brightness', 100);
  await desk.press('Apply to Balcony');
  await desk.reads('Light update could not be verified.');
  await lamps('plugIn', strip);
  await desk.press('Reconnect Balcony');
  await desk.reads('Balcony connected.');
  // Still 51 and not 255: the change that failed is not sent after the reconnection.
  expect(await lamps('state', strip)).toMatchObject({ bri: 51 });
});
