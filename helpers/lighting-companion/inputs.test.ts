/*
 * Sends real OSC and Art-Net datagrams to a companion over loopback and reads the outcome from its
 * status. The sockets of the tests share port 6454 with the companion's own input, bound to the
 * loopback broadcast address. UDP confirms nothing, so results are polled for.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { freePort } from '../../app/keeper/free-port.ts';
import { cue, scene, showWith } from '../../app/shared/lighting/testing/shows.ts';
import { bindSocket } from './network/sockets.ts';
import { openCompanion } from './testing/companion.ts';

async function openSocket(address: string, port = 0) {
  const socket = await bindSocket(address, port, { shared: true });
  onTestFinished(() => void socket.close());
  return socket;
}

test('OSC is counted while monitored, obeyed only when allowed, and never arms', async () => {
  const oscPort = await freePort();
  const { ask, order, status, companion } = await openCompanion({ oscPort });
  // Needs the `oscsend` command on the machine. It takes the path, the argument types and then the
  // values.
  const send = (...message: string[]) => promisify(execFile)('oscsend', ['127.0.0.1', String(oscPort), ...message]);
  const cueLists = [{ id: 'list', name: 'Service', tracking: false, cues: [cue(1, 'warm'), cue(2, 'warm')] }];
  await order('/show', showWith({ scenes: [scene('warm', {})], cueLists }));
  await order('/osc', { enabled: true, apply: false });
  await send('/lighting/master', 'f', '0.25');
  await send('/lighting/master', 'f', '2');
  await send('/lighting/arm');
  // Names a float argument but ends before its four bytes. Together with the master of 2 and the
  // attempt to arm, it makes three rejected messages.
  (await openSocket('127.0.0.1')).send('/lighting/master\0\0\0\0,f\0\0', oscPort, '127.0.0.1');
  await expect
    .poll(status)
    .toMatchObject({ oscAccepted: 1, oscRejected: 3, oscLast: { type: 'master' }, snapshot: { masterTarget: 1 } });

  expect((await ask('/osc', { enabled: true, apply: true })).code).toBe(400);
  await order('/osc', { enabled: true, apply: true, confirm: true });
  // Levels set by hand, so that the loop can show that an OSC command clears them.
  const byHand = { dim: { intensity: 1 } };
  await order('/command', { type: 'programmer', look: byHand });
  await expect.poll(async () => (await status()).snapshot?.programmer).toEqual(byHand);
  // The order matters, as each step builds on the one before: GO by the list's name reaches cue
  // index 0, GO by its id index 1, and back returns to 0.
  for (const [message, snapshot] of [
    [['/lighting/scene', 's', 'WARM'], { activeScene: 'WARM', masterTarget: 1 }],
    [['/lighting/go', 's', 'Service'], { cueIndex: 0 }],
    [['/lighting/go', 's', 'list'], { cueIndex: 1 }],
    [['/lighting/back', 's', 'list'], { cueIndex: 0 }],
    [['/lighting/release'], { activeScene: '' }],
    [['/lighting/master', 'f', '0.5'], { masterTarget: 0.5 }],
    [['/lighting/group', 'sf', 'Stage', '0.75'], { groupMasters: { Stage: 0.75 } }],
    [['/lighting/blackout', 'i', '1'], { blackout: true }],
  ] as const) {
    await send(...message);
    await expect.poll(status).toMatchObject({ armed: false, snapshot });
    expect((await status()).snapshot?.programmer).toEqual({});
  }

  await order('/disconnect');
  await expect.poll(() => companion.status()).toMatchObject({ oscEnabled: false, oscApply: false });
});

test('a scan finds a node of this computer, and leaves the port afterwards', async () => {
  const node = await openSocket('127.255.255.255', 6454);
  const reply = Buffer.alloc(239);
  reply.write('Art-Net\0\0\x21', 'latin1');
  // The expected node below is read from these bytes, its address too: 1 and 2 give version 258,
  // and 0 and 0xff give oem 255. The next 1 and 2, followed by 3 and 5 from offset 190, give the
  // outputs 0x123 and 0x125.
  reply.set([127, 0, 0, 9, 0x36, 0x19, 1, 2, 1, 2, 0, 0xff], 10);
  reply.write('Visualiser', 26);
  // The second port lacks the bit 0x80 and so is no output: 0x124 must not be listed.
  reply.set([0x80, 0x40, 0xc0], 174);
  reply.set([3, 4, 5], 190);
  // The node hears its own reply as well, since that goes to the address it is bound to. Answering
  // only 0x2000 keeps it from replying to itself for ever.
  node.on('message', (packet) => packet.readUInt16LE(8) === 0x2000 && node.send(reply, 6454, '127.255.255.255'));

  const { order, status, companion } = await openCompanion();
  await order('/artnet-discover', { confirmLoopback: true });
  await expect.poll(async () => (await status()).artnetDiscoveryBusy).toBe(false);
  expect((await status()).artnetNodes).toEqual([
    { ip: '127.0.0.9', port: 6454, version: 258, outputs: [0x123, 0x125], shortName: 'Visualiser', oem: 255 },
  ]);
  expect(companion.artNet.holdsPort(6454)).toBe(false);
});

test('timecode is shown, and held when it stops; meanwhile Art-Net still reaches other programs', async () => {
  const [sender, other] = [await openSocket('127.0.0.1'), await openSocket('127.255.255.255', 6454)];
  let heardDmx = false;
  other.on('message', (packet) => {
    heardDmx ||= packet.readUInt16LE(8) === 0x5000;
  });
  const { order, play, status } = await openCompanion();
  await order('/arttimecode', { enabled: true });
  const header = Buffer.from('Art-Net\0\0\x97\0\x0e\0\0', 'latin1');
  const send = (...label: number[]) => sender.send([header, Buffer.from(label)], 6454, '127.255.255.255');
  const timecode = async () => (await status()).artTimecode;
  await expect
    .poll(() => {
      // Frame 2, second 0, minute 1, hour 0. Drop-frame counting leaves out the labels 0 and 1 of
      // this minute, so it is frame 60 × 30 + 2 - 2 = 1800, and 1800 / 29.97 gives 60.06 seconds.
      send(2, 0, 1, 0, 2);
      // A frame that drop-frame counting skips.
      send(0, 0, 1, 0, 2);
      return timecode();
    })
    .toMatchObject({ minutes: 1, frames: 2, drop: true, locked: true, position: expect.closeTo(60.06) });
  // Nothing is sent any more: the lock goes, but the last position stays.
  await expect.poll(timecode).toMatchObject({ frames: 2, locked: false });

  const loopback = { interface: '127.0.0.1', destination: '127.0.0.1' };
  await order('/routes', [{ universe: 1, protocol: 'artnet', address: 0, priority: 100, ...loopback }]);
  await play(showWith());
  await expect.poll(() => heardDmx).toBe(true);
});
