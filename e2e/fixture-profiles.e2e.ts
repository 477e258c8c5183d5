/*
 * Drives the lighting desk through its pages and checks the bytes that leave the program, once
 * over the network and once over a USB interface. Nothing is started in the preparation, because
 * each test first wraps the start command in surroundings of its own: a network namespace, or an
 * interface plugged in. Both use the same desktop and its folder, so the first test quits the
 * program and clears its route before the second begins.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { gdtfChannel, gdtfOf, oflOf, zipOf } from '../app/ui/fixtures/testing/fixture-files.ts';
import { desktopForTests, startWithAccount } from './fixture.ts';
import { needs } from './peers/needs.ts';
import { openVenueNetwork } from './peers/network.ts';
import { Olad } from './peers/olad.ts';
import { openUsbWidget } from './peers/usb-widget.ts';

const desktop = await desktopForTests({ prepare: async () => {} });

/**
 * The page takes a file by its path, so the content has to lie on the disk first. The same name
 * written twice replaces the earlier file.
 */
function fileOf(name: string, content: Buffer): string {
  const file = join(desktop.folder, name);
  writeFileSync(file, content);
  return file;
}

test('a moving head from its GDTF package pans on both bytes, also while a light of the catalog is taught', async (context) => {
  needs(context, 'root', 'a network namespace');
  const network = await openVenueNetwork();
  // Callbacks of this kind run in reverse order: the program quits first, then olad closes, and
  // the network goes last, when nobody uses it any more.
  onTestFinished(network.close);
  const olad = await Olad.open(network.stage);
  onTestFinished(() => olad.close());
  await olad.listen('sacn', 1);
  // The first two slots of the newest frame, coarse byte before fine byte, or undefined while no
  // frame has come.
  const pan = () => olad.frames(1).at(-1)?.slice(0, 2);
  const shutter = () => olad.frames(1).at(-1)?.[3];
  const head =
    gdtfChannel('1,2', 'Pan', 'DMXFrom="0/2" Default="32768/2"') +
    gdtfChannel('3', 'Dimmer') +
    gdtfChannel('4', 'Shutter1', 'Default="255/1"');

  // Has to stand before the start, since it changes the command by which the program is launched.
  desktop.startInside((start) => network.booth.enter(start));
  await startWithAccount(desktop);
  onTestFinished(async () => void (await desktop.quit()));
  const desk = desktop.console;
  await desk.open('Lighting Control');
  await desk.flip('Advanced');
  await desk.open('Profile Editor');
  await desk.reads('Import GDTF package');
  await desk.giveFile('Import GDTF package', fileOf('head.gdtf', zipOf([['description.xml', gdtfOf('Head', head)]])));
  await desk.reads('1 GDTF mode imported');
  await desk.open('Fixtures / Patch');
  await desk.unfold('Advanced single-fixture patch');
  await desk.press('Auto-patch fixture');
  await desk.open('MIDI / Connections');
  await desk.press('Output Off');
  await desk.select('Network interface', network.booth.address);
  await desk.fill('Destination IPv4', network.stage.address);
  await desk.press('Add route');
  await desk.reads('U1 / sacn 1');
  await desk.press('Output On');
  // The default of 32768 over two bytes is 128 × 256 + 0. The shutter, channel 4 of the head, lies
  // at index 3.
  await expect.poll(pan).toEqual([128, 0]);
  expect(shutter()).toBe(255);
  await desk.open('Programmer');
  await desk.press('Select all');
  await desk.slide('Lighting pan', 30);
  // 30 % of 65535 is 19660.5, rounded up to 19661, which is 76 × 256 + 205. A pan on the coarse
  // byte alone would leave the second slot at 0.
  await expect.poll(pan).toEqual([76, 205]);

  // Marks where the frames begin that are sent while the other light is taught.
  const framesBefore = olad.frames(1).length;
  await desk.open('Fixture Profiles');
  await desk.unfold('Fixture Builder / create a custom profile');
  await desk.unfold('Choose from fixture library');
  await desk.reads('included fixtures');
  await desk.giveFile('Load OFL ZIP archive', fileOf('library.zip', zipOf([['fixtures/acme/par.json', oflOf('Par')]])));
  await desk.reads('1 OFL fixtures loaded from 1 archive fixture files');
  await desk.select('Included fixture', 'Corvellan / Generic Dimmer');
  await desk.reads('Review Generic Dimmer');
  await desk.press('Copy mode to worksheet');
  await desk.reads('0/1 channels confirmed');
  await desk.fill('Channel 1 observations', 'As in the manual');
  await desk.select('Channel 1 function', 'intensity');
  await desk.tick('Channel 1 confirmed');
  await desk.press('Save worksheet');
  await desk.reads('Worksheet saved successfully');
  await desk.open('Diagnostics');
  await desk.reads('DMX output on');
  // The set keeps each different pan position once, so a single frame that fell back to 128,0
  // would add a second member. Without new frames it would be empty and fail as well.
  expect(
    new Set(
      olad
        .frames(1)
        .slice(framesBefore)
        .map((slots) => `${slots.slice(0, 2)}`),
    ),
  ).toEqual(new Set([`${pan()}`]));
  await desk.open('Fixture Profiles');
  await desk.press('Create validated profile');
  await desk.reads('Validated profile added');
  // The folder outlives this test, so the output and the route are taken away before the next one
  // patches its interface.
  await desk.open('MIDI / Connections');
  await desk.press('Output Off');
  await desk.press('Remove route');
  await desk.press('Yes, delete');
});

test('on the bench an interface hears one channel, until its time is up, a stop, or another section', async (context) => {
  needs(context, 'root', 'a network namespace');
  const widget = await openUsbWidget();
  onTestFinished(widget.close);
  /** The slots of the newest frame that are not 0. */
  const heard = () =>
    [...(widget.frames().at(-1)?.subarray(5, -1) ?? [])]
      .flatMap((byte, at) => (byte ? `${at + 1}=${byte}` : []))
      .join();

  desktop.startInside((start) => widget.plugInto(['env', 'CORVELLAN_USB_CHANNEL_TEST=1', ...start]));
  await desktop.start();
  const desk = desktop.console;
  await desk.open('Lighting Control');
  await desk.open('MIDI / Connections');
  await desk.reads('1 USB devices found');
  await desk.select('DMX driver', 'Pro protocol');
  await desk.press('Patch interface');
  await desk.reads('READY / 0 frames');
  await desk.open('Fixture Profiles');
  await desk.fill('Channel 1 home byte', '7', 'spinbutton');
  await desk.key('Enter');

  const present = 'I am present, isolated one fixture, confirmed its mode/address, and reviewed every baseline byte';
  // One ending for each round: waiting for the time-out, pressing stop, and leaving the section.
  const endings = [async () => {}, () => desk.press('Stop USB channel test'), () => desk.open('Diagnostics')];
  for (const [round, end] of endings.entries()) {
    // The time-out leaves the confirmation standing.
    if (round !== 1) await desk.tick(present);
    // The box is a toggle: a tick in round 1 would take away the confirmation that still stands
    // from round 0.
    await desk.press('Start with reviewed baseline');
    await desk.reads('PHYSICAL TEST ACTIVE / address 145 / byte 7');
    await desk.fill('Test byte', '200', 'spinbutton');
    await desk.press('Send this byte');
    // The first five bytes and the last of a frame are left out, and index 144 is reported as 145.
    // Any other slot that is not 0 would join the text, so this also proves that the rest stays
    // dark.
    await expect.poll(heard).toBe('145=200');
    await end();
    // The channel goes back to its home byte 7 and not to 0. The first round gets 20 seconds,
    // because nothing but the time-out ends it.
    await expect.poll(heard, { timeout: round === 0 ? 20_000 : 6000 }).toBe('145=7');
    // The last round has left the section, so this line can't be read there.
    if (round < 2) await desk.reads('Physical channel test inactive');
  }
});
