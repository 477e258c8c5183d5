import { expect, onTestFinished, test } from 'vitest';
import { desktopForTests, startWithAccount } from './fixture.ts';
import { needs } from './peers/needs.ts';
import { openVenueNetwork } from './peers/network.ts';
import { Olad } from './peers/olad.ts';
import { openUsbWidget } from './peers/usb-widget.ts';

const desktop = await desktopForTests({ prepare: async () => {} });

test('a scene and a blackout reach a node by sACN and Art-Net, and a USB interface; quitting ends dark', async (context) => {
  needs(context, 'root', 'a network namespace');
  const [network, widget] = await Promise.all([openVenueNetwork(), openUsbWidget()]);
  onTestFinished(network.close);
  onTestFinished(widget.close);
  const olad = await Olad.open(network.stage);
  onTestFinished(() => olad.close());
  const routes = [
    { protocol: 'sacn', address: 1, destination: network.stage.address },
    { protocol: 'sacn', address: 2, destination: '239.255.0.2' },
    { protocol: 'artnet', address: 3, destination: network.stage.address },
    { protocol: 'artnet', address: 4, destination: network.broadcast },
  ] as const;
  for (const { protocol, address } of routes) await olad.listen(protocol, address);

  /** The first three slots of the newest frame, at each of the five ends. */
  const heard = () => [
    ...routes.map(({ address }) => olad.frames(address).at(-1)?.slice(0, 3)),
    [...(widget.frames().at(-1)?.subarray(5, 8) ?? [])],
  ];
  const allHear = (...slots: number[]) => expect.poll(heard).toEqual(Array(5).fill(slots));

  desktop.startInside((start) => network.booth.enter(widget.plugInto(start)));
  await startWithAccount(desktop);
  const desk = desktop.console;
  await desk.open('Lighting Control');
  await desk.open('Programmer');
  await desk.press('Quick add channels');
  await desk.press('Add new light');

  await desk.open('MIDI / Connections');
  await desk.press('Output Off');
  await desk.select('Network interface', network.booth.address);
  for (const { protocol, address, destination } of routes) {
    await desk.select('Protocol', protocol === 'sacn' ? 'sACN' : 'Art-Net');
    const field = protocol === 'sacn' ? 'sACN universe (one-based)' : 'Art-Net address (zero-based)';
    await desk.fill(field, String(address), 'spinbutton');
    await desk.fill('Destination IPv4', destination);
    await desk.press('Add route');
    await desk.reads(`U1 / ${protocol} ${address} / ${network.booth.address} to ${destination}`);
  }
  await desk.reads('1 USB devices found');
  await desk.select('DMX driver', 'Pro protocol');
  await desk.press('Patch interface');
  await desk.reads('READY / 0 frames');
  expect(routes.flatMap(({ address }) => olad.frames(address))).toEqual([]);
  await desk.press('Output On');
  await allHear(0, 0, 0);
  await desktop.photograph('lights-connections');

  await desk.open('Programmer');
  await desk.slide('Manual channel 2', 200);
  await allHear(0, 200, 0);
  await desk.press('Save new scene');
  await desk.press('Clear programmer');
  await allHear(0, 0, 0);
  await desk.press('New scene');
  await allHear(0, 200, 0);
  await desk.press('Blackout');
  await allHear(0, 0, 0);
  await desk.press('Restore (0.5s fade)');
  await allHear(0, 200, 0);

  await desktop.quit();
  await allHear(0, 0, 0);
  // Routes and the USB patch are back, and output with them.
  const sent = widget.frames().length;
  await desktop.start();
  await expect.poll(() => widget.frames().length).toBeGreaterThan(sent);
});
