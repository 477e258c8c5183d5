/*
 * Runs the companion with pseudo-terminals in place of USB interfaces and checks the frames that
 * reach them. The real serial library opens the ports, while each test supplies its own `list`, so
 * changing what that returns plugs an interface in or out. Orders go through the companion's
 * routes; results come from the widget's frames and the status. A missing interface is taken up
 * some time after it appears, so those expectations poll. The last test drives `UsbOutput`
 * directly with a port that records its calls.
 */
import { chmodSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { usbModel } from '../../../app/shared/lighting/companion-status.ts';
import { showWith } from '../../../app/shared/lighting/testing/shows.ts';
import { wait } from '../../../app/shared/waiting.ts';
import { openUsbWidget } from '../../../e2e/peers/usb-widget.ts';
import { openCompanion, openReceiver } from '../testing/companion.ts';
import { loadSerialPorts, type SerialPort, type SerialPorts } from './serial-ports.ts';
import { UsbOutput } from './usb-output.ts';

/**
 * Without a vendor id `devices` drops a port, and an order with `wait` is refused unless it brings
 * both ids.
 */
const ids = { vendorId: '0403', productId: '6001' };

/** The real library, with a list in which a pseudo-terminal is a USB device. */
async function withWidget(simulation = false) {
  const [widget, library] = await Promise.all([openUsbWidget(), loadSerialPorts()]);
  onTestFinished(widget.close);
  const serial: SerialPorts | undefined = library && {
    list: async () => [{ path: '/dev/ttyS0' }, { path: widget.path, ...ids }],
    open: (line) => library.open(line),
  };
  // No ids here: without `wait`, `connect` finds the device in the list by its path.
  const wish = { path: widget.path, universe: 1, ...usbModel };
  return { widget, wish, ...(await openCompanion({ serial, simulation })) };
}

/**
 * The bytes 1 and 2 are the length, low byte first: 1 + 2 × 256 = 513, the start code 0 and 512
 * slots (ten written out, 502 zeros). In a dark frame just the dimmer is 0; the slots at 128 and
 * 200 keep their values.
 */
const frameOf = (dimmer: number) =>
  Buffer.from([0x7e, 6, 1, 2, 0, dimmer, 0, 0, 0, 128, 0, 0, 0, 0, 200, ...Array(502).fill(0), 0xe7]);

test('an interface hears the frames, and three dark ones at the end', async () => {
  const { widget, wish, order, play, status } = await withWidget();
  await order('/usb/connect', wish);
  await play(showWith(), { type: 'programmer', look: { dim: { intensity: 0.5 } } });
  await expect.poll(() => widget.frames().at(-1)).toEqual(frameOf(128));
  await order('/disarm');
  // The lit frame in front shows that exactly three dark ones follow.
  await expect.poll(() => widget.frames().slice(-4)).toEqual([128, 0, 0, 0].map(frameOf));
  expect((await status()).usb?.patches).toMatchObject([{ adapter: { state: 'ready', sent: widget.frames().length } }]);
});

test('an interface that is plugged in later, or again, is served by itself; the network never waits for it', async () => {
  const [library, sacn] = await Promise.all([loadSerialPorts(), openReceiver('sacn')]);
  let plugged = '';
  const { order, play, status } = await openCompanion({
    serial: library && {
      list: async () => (plugged ? [{ path: plugged, serialNumber: 'S1', ...ids }] : []),
      open: (line) => library.open(line),
    },
  });
  const gone = { missing: ['The USB interface of Universe 1 is gone: plug it in again'], armed: true };
  await order('/routes', [sacn.route]);
  // No port has this path, so the serial number and the ids must be enough to find the interface
  // wherever it turns up.
  await order('/usb/connect', { path: 'elsewhere', serialNumber: 'S1', ...ids, universe: 1, wait: true, ...usbModel });
  await play(showWith(), { type: 'programmer', look: { dim: { intensity: 0.5 } } });
  expect(await status()).toMatchObject(gone);
  for (const _ of ['in', 'in again']) {
    const widget = await openUsbWidget();
    plugged = widget.path;
    await expect.poll(() => widget.frames().at(-1)).toEqual(frameOf(128));
    expect((await status()).missing).toEqual([]);
    // Emptied before the widget closes: a look that still found the path listed would try to open
    // it and report that it can’t be opened, not that it is gone.
    plugged = '';
    await widget.close();
    await expect.poll(status).toMatchObject(gone);
    const { length } = sacn.packets;
    await expect.poll(() => sacn.packets.length).toBeGreaterThan(length + 3);
    // In an sACN packet the start code is at index 125, so 126 is the first slot, the dimmer.
    expect(sacn.packets.at(-1)?.[126]).toBe(128);
  }
});

test('Output Off waits for no interface that opens slowly, and that one ends dark too', async () => {
  const [widget, library, sacn] = await Promise.all([openUsbWidget(), loadSerialPorts(), openReceiver('sacn')]);
  onTestFinished(widget.close);
  let [isPlugged, isOpening] = [false, false];
  const { order, play } = await openCompanion({
    serial: library && {
      list: async () => (isPlugged ? [{ path: widget.path, ...ids }] : []),
      async open(line) {
        isOpening = true;
        await wait(2500);
        return library.open(line);
      },
    },
  });
  await order('/routes', [sacn.route]);
  await order('/usb/connect', { path: widget.path, ...ids, universe: 1, wait: true, ...usbModel });
  await play(showWith(), { type: 'programmer', look: { dim: { intensity: 0.5 } } });
  isPlugged = true;
  // Disarming must come while the port is being opened, so that `end` finds `patch.opening` to
  // wait for.
  await expect.poll(() => isOpening, { timeout: 3000 }).toBe(true);
  const pressedAt = performance.now();
  await order('/disarm');
  expect(performance.now() - pressedAt).toBeLessThan(1500);
  // `end` returns after PATIENCE_MS, but its loop goes on and writes the dark frames once the port
  // is open. No lit frame precedes them, as `#write` does nothing without a port.
  await expect.poll(widget.frames, { timeout: 4000 }).toEqual([0, 0, 0].map(frameOf));
});

test('an interface that another program holds is served once it is free, and isn’t called gone', async () => {
  const { widget, wish, order, play, status } = await withWidget();
  const holder = await (await loadSerialPorts())?.open({ path: widget.path, baudRate: 57_600, stopBits: 1 });
  await order('/usb/connect', { ...wish, ...ids, wait: true });
  const busy = 'The USB interface of Universe 1 can’t be opened: another program uses it';
  // `connect` with `wait` awaits a whole look by `mend`, so the reason is there without polling.
  expect((await status()).missing).toEqual([busy]);
  await holder?.close();
  await play(showWith(), { type: 'programmer', look: { dim: { intensity: 0.5 } } });
  await expect.poll(() => widget.frames().at(-1)).toEqual(frameOf(128));
  expect((await status()).missing).toEqual([]);
});

test('an interface that this user may not open says what to do, and is served once it may be', async () => {
  const { widget, wish, ask, order, status } = await withWidget();
  const { seteuid } = process;
  chmodSync(widget.path, 0);
  // Root may open it all the same.
  if (process.getuid?.() === 0) seteuid?.(65_534);
  const help = 'can’t be opened: add your user to the group dialout, then log in again';
  try {
    // An order refused here leaves no patch behind, so the next one may ask for the same interface
    // and universe.
    expect((await ask('/usb/connect', wish)).text).toBe(`The USB interface ${help}`);
    await order('/usb/connect', { ...wish, ...ids, wait: true });
    expect((await status()).missing).toEqual([`The USB interface of Universe 1 ${help}`]);
  } finally {
    // The real user id hasn’t changed, so it can be restored. That must happen after a failed
    // expectation too, or later tests would run as user 65534.
    seteuid?.(process.getuid?.() ?? 0);
  }
  chmodSync(widget.path, 0o600);
  await expect.poll(async () => (await status()).missing).toEqual([]);
});

test('an interface that has the path of a missing one is another one', async () => {
  const [widget, library] = await Promise.all([openUsbWidget(), loadSerialPorts()]);
  onTestFinished(widget.close);
  const { ask, order, status } = await openCompanion({
    serial: library && {
      list: async () => [{ path: widget.path, serialNumber: 'S2', ...ids }],
      open: (line) => library.open(line),
    },
  });
  const wish = { path: widget.path, ...ids, ...usbModel };
  const universes = async () => (await status()).usb?.patches?.map(({ universe }) => universe);
  await order('/usb/connect', { ...wish, serialNumber: 'S1', universe: 1, wait: true });
  // For a missing patch `isTaken` compares the device, not the path, so S2 can be patched at the
  // path that S1 had. Once it has a port its path counts, which refuses Universe 3.
  await order('/usb/connect', { ...wish, universe: 2 });
  expect((await ask('/usb/connect', { ...wish, universe: 3 })).text).toContain('patched already');
  // Both patches have this path, and Universe 1 comes first in the list: the universe is what
  // picks the right one.
  await order('/usb/disconnect', { path: widget.path, universe: 2 });
  expect(await universes()).toEqual([1]);
});

test('of two interfaces with one number, the one that was missing is served once it is plugged in', async () => {
  const [first, second, library] = await Promise.all([openUsbWidget(), openUsbWidget(), loadSerialPorts()]);
  onTestFinished(first.close);
  onTestFinished(second.close);
  const twins = [first, second].map(({ path }) => ({ path, serialNumber: 'S1', ...ids }));
  let plugged = twins.slice(1);
  const { order, status } = await openCompanion({
    serial: library && { list: async () => plugged, open: (line) => library.open(line) },
  });
  await order('/usb/connect', { path: second.path, universe: 2, ...usbModel });
  // With `wait` a patch must match in device and path to count as taken, so the twin is accepted.
  // The look that follows leaves out the path of the second, whose port is open, and so finds
  // nothing for Universe 1.
  await order('/usb/connect', { ...twins[0], universe: 1, wait: true, ...usbModel });
  const missing = async () => (await status()).missing;
  expect(await missing()).toEqual(['The USB interface of Universe 1 is gone: plug it in again']);
  plugged = twins;
  await expect.poll(missing, { timeout: 3000 }).toEqual([]);
});

test('offers and opens only USB devices, each once, and none as a simulation', async () => {
  const { wish, ask, order } = await withWidget();
  const refusal = async (change: object) => (await ask('/usb/connect', { ...wish, ...change })).text;
  expect(JSON.parse((await ask('/usb/devices')).text).devices).toMatchObject([{ path: wish.path }]);
  expect(await refusal({ path: '/dev/ttyS0' })).toBe('That USB interface is not connected.');
  expect(await refusal({ driver: 'udmx' })).toBe('This companion has no such DMX driver.');
  await order('/usb/connect', wish);
  expect(await refusal({ universe: 2 })).toBe('That interface or universe is patched already.');

  const simulated = await withWidget(true);
  expect((await simulated.ask('/usb/connect', simulated.wish)).text).toContain('opens no device');
});

test('Open DMX sends a break before each frame; a port that stalls skips frames and holds nothing up', async () => {
  const steps: unknown[] = [];
  const port: SerialPort = {
    set: async (lines) => void steps.push(lines),
    write: async (bytes) => void steps.push([bytes.length, bytes[0], bytes[1]]),
    // A drain that never ends keeps the first write under way.
    drain: () => new Promise(() => {}),
    close: async () => {},
  };
  const open = async (line: object) => {
    steps.push(line);
    return port;
  };
  const usb = new UsbOutput({ list: async () => [{ path: 'port', ...ids }], open }, true);
  await usb.connect({ path: 'port', universe: 1, driver: 'open-dmx', ...usbModel });
  const slots = new Uint8Array(512);
  // The second and third sends find `underWay` set and are skipped. They refill the same array, so
  // the 7 expected below also needs bytes that were taken before the 8 was filled in.
  for (const level of [7, 8, 9]) usb.send(new Map([[1, slots.fill(level)]]));
  // Returns after PATIENCE_MS, while its dark frames still wait behind the stalled write.
  await usb.end(new Map());
  expect(steps).toEqual([
    { path: 'port', baudRate: 250_000, stopBits: 2 },
    { brk: true, rts: false },
    { brk: false, rts: false },
    [513, 0, 7],
  ]);
});
