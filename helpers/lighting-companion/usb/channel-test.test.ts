/*
 * Runs the channel test through the companion's routes against a simulated USB widget and reads
 * the bytes that arrive there. The tests cover a running test and its end, the checks on a start,
 * and a companion without bench mode. `openBench` connects the widget first, since a start needs a
 * USB output.
 */
import { expect, onTestFinished, test } from 'vitest';
import { usbModel } from '../../../app/shared/lighting/companion-status.ts';
import { showWith } from '../../../app/shared/lighting/testing/shows.ts';
import { openUsbWidget } from '../../../e2e/peers/usb-widget.ts';
import { openCompanion, openReceiver } from '../testing/companion.ts';
import { loadSerialPorts } from './serial-ports.ts';

/**
 * Channel 2 of a fixture at address 2 is address 3. The baseline of addresses 1 to 4 is therefore
 * 0, 10, 20, 0.
 */
const wish = { confirm: true, baselineConfirmed: true, startAddress: 2, homes: [10, 20], channel: 2 };

async function openBench(bench = true) {
  const [widget, library] = await Promise.all([openUsbWidget(), loadSerialPorts()]);
  onTestFinished(widget.close);
  const list = async () => [{ path: widget.path, vendorId: '0403' }];
  const companion = await openCompanion({ bench, serial: library && { list, open: (line) => library.open(line) } });
  await companion.order('/usb/connect', { path: widget.path, universe: 1, ...usbModel });
  const start = async (change = {}) => (await companion.ask('/usb/test/start', { ...wish, ...change })).text;
  // Takes addresses 1 to 4 of the latest frame, at indexes 5 to 8: four header bytes and the start
  // code come before them. Before the first frame the list is empty.
  return { ...companion, start, widget, heard: () => [...(widget.frames().at(-1)?.subarray(5, 9) ?? [])] };
}

test('only the running test’s own bytes reach the light, and a console that is gone leaves the baseline', async () => {
  const { start, ask, heard, fallSilent, companion } = await openBench();
  const { session } = JSON.parse(await start());
  await ask('/usb/test/value', { session, value: 200 });
  // In turn: a foreign session, a value above a byte, a second start, and a disconnect during the
  // test.
  const refused = [
    ['/usb/test/value', { session: 'other', value: 1 }],
    ['/usb/test/value', { session, value: 256 }],
    ['/usb/test/start', wish],
    ['/usb/disconnect', {}],
  ] as const;
  for (const [path, body] of refused) expect((await ask(path, body)).code).toBe(400);
  expect((await ask('/arm', { confirm: true })).text).toContain('locked');
  // Address 3 still holds 200, so none of the refused values got through.
  await expect.poll(heard).toEqual([0, 10, 200, 0]);
  fallSilent();
  // The limit of 8 seconds is shorter than the test's own hold of 10, so it must be the silent
  // console that ends it, not the expiry.
  await expect.poll(heard, { timeout: 8000 }).toEqual([0, 10, 20, 0]);
  await expect.poll(() => companion.status().usbChannelTest?.active).toBe(false);
});

test('the companion checks a start itself', async () => {
  const { start, order, widget } = await openBench();
  expect(await start({ baselineConfirmed: false })).toContain('must be confirmed');
  expect(await start({ homes: [10, 300] })).toContain('1 to 64 bytes');
  // Two channels from 512 would need address 513, so 511 is the highest start here.
  expect(await start({ startAddress: 512 })).toContain('must fit');
  expect(await start({ channel: 3 })).toContain('Choose one channel');
  // Stands last because the route stays and would block the starts after it.
  await order('/routes', [(await openReceiver('sacn')).route]);
  expect(await start()).toContain('Remove the network routes');
  // Neither connecting nor a refused start has written a frame.
  expect(widget.frames()).toEqual([]);
});

test('outside bench mode nothing starts, and a stop leaves the show on the wire', async () => {
  const { start, play, order, status, heard } = await openBench(false);
  expect(await start()).toContain('--usb-channel-test');
  await play(showWith(), { type: 'programmer', look: { dim: { intensity: 1 } } });
  await order('/usb/test/stop');
  expect((await status()).armed).toBe(true);
  // Full intensity is 255 at address 1, so the show still reaches the wire after the stop.
  await expect.poll(() => heard()[0]).toBe(255);
});
