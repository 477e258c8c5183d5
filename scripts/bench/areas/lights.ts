/*
 * Measures the lighting output of the real program by listening to its sACN packets on a loopback
 * address. Routes are written before the program starts, and one listener keeps the state of
 * universe 1 in `wire`. The first half fades 512 lights and reads frame rate and processor use.
 * The second signs in again with 24 lights and times single fader steps from the page to the wire.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { genericManualProfile } from '../../../app/shared/lighting/profiles.ts';
import { UNIVERSES } from '../../../app/shared/lighting/show.ts';
import { light, scene, showWith } from '../../../app/shared/lighting/testing/shows.ts';
import { consoleStorageKey } from '../../../app/ui/lighting/model/storage-keys.ts';
import { Desktop, operator } from '../../../e2e/desktop.ts';
import { until } from '../../../e2e/patience.ts';
import { bindSocket } from '../../../helpers/lighting-companion/network/sockets.ts';
import { print } from '../measure.mjs';

const RECEIVER = '127.19.40.8';
const SECONDS = 5;
const profile = genericManualProfile(16);

/** As the console stores it, with all lights selected and one scene that takes a minute to bring them to full. */
function storedShow(lights: number): string {
  // Each light takes 16 channels, so 32 of them fill a universe's 512. Light 33 starts at channel
  // 17 of universe 2, and light 511 at channel 497 of universe 16.
  const fixtures = Array.from({ length: lights }, (_, index) =>
    light(`light-${index}`, profile.id, 1 + 16 * (index % 32), { universe: 1 + Math.floor(index / 32) }),
  );
  const full = Object.fromEntries(profile.channels.map(({ attribute }) => [attribute, 1]));
  // The fade has to outlast the measured seconds by far, so that levels are still on the move
  // throughout.
  const sunrise = scene('sunrise', Object.fromEntries(fixtures.map(({ id }) => [id, full])), { fadeMs: 60_000 });
  const workspace = { section: 'Programmer', selected: fixtures.map(({ id }) => id) };
  return JSON.stringify({ ...showWith({ profiles: [profile], fixtures, scenes: [sunrise] }), workspace });
}

/** Linux counts it in hundredths. */
function processorSeconds(pid: number | undefined): number {
  // Behind the bracketed process name, places 11 and 12 are user and system time.
  const [user = 0, system = 0] =
    readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ').slice(11, 13) ?? [];
  return (Number(user) + Number(system)) / 100;
}

/** The real program, with a route for each of its universes. */
export async function measure(): Promise<void> {
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'bench-lights-')));
  // 5568 is the port that sACN is sent to.
  const receiver = await bindSocket(RECEIVER, 5568, { shared: true });
  /** Of universe 1. */
  const wire = { frames: 0, level: 0, changedAt: 0 };
  receiver.on('message', (packet) => {
    // In an sACN packet the universe stands at byte 113. Byte 125 is the start code, so byte 126
    // is the level of channel 1.
    if (packet.readUInt16BE(113) !== 1) return;
    wire.frames++;
    // Repeated frames with the same level leave the time alone, so `changedAt` is when the present
    // level first arrived.
    if (packet[126] !== wire.level) Object.assign(wire, { level: packet[126], changedAt: Date.now() });
  });
  const routes = Array.from({ length: UNIVERSES }, (_, index) => ({
    ...{ universe: index + 1, protocol: 'sacn', address: index + 1 },
    ...{ interface: '127.0.0.1', destination: RECEIVER, priority: 100 },
  }));
  mkdirSync(join(desktop.data, 'lighting'));
  writeFileSync(join(desktop.data, 'lighting', 'routes.json'), JSON.stringify({ routes }));

  // The show is stored before the operator enters, so the console finds it on opening. Waiting for
  // the output to be on keeps later steps from acting too early.
  async function openWith(lights: number, enter: () => Promise<void>): Promise<void> {
    await desktop.keep({ [consoleStorageKey(operator.email)]: storedShow(lights) });
    await enter();
    await desktop.console.open('Lighting Control');
    await desktop.console.reads('DMX OUTPUT ON');
  }

  try {
    await desktop.start();
    await openWith(512, () => desktop.createAccount());
    await desktop.console.press('SUNRISE');
    // The window opens only once the fade has reached the wire.
    await until('the fade', async () => wire.level > 0);
    // Without a matching process the pid is undefined, and reading its `/proc` file throws instead
    // of giving a false 0.
    const pid = desktop.processes().find(({ command }) => command.includes('lighting/desktop-entry'))?.pid;
    const before = { frames: wire.frames, used: processorSeconds(pid), at: performance.now() };
    await wait(SECONDS * 1000);
    const seconds = (performance.now() - before.at) / 1000;
    // Only frames of universe 1 are counted, so this is the rate of one universe and not the sum
    // of 16.
    print('512 lights fading on 16 universes, frames a second', (wire.frames - before.frames) / seconds, 'at least 39');
    print('  the companion, % of a core', (100 * (processorSeconds(pid) - before.used)) / seconds, 'at most 25');

    await desktop.console.open('Live');
    await desktop.signOut();
    await openWith(24, () => desktop.signIn());
    // Listening on the window in the capture phase notes the time before handlers further down the
    // page react to the fader.
    await desktop.console.evaluate(`addEventListener('input', () => { window.movedAt = Date.now(); }, true)`);
    const delays: number[] = [];
    // Each step differs from the last, so each one moves `changedAt`. From 100 to 130 there are 31
    // delays, and place 15 is their exact middle.
    for (let level = 100; level <= 130; level++) {
      await desktop.console.slide('Manual channel 1', level);
      await until('the level on the wire', async () => wire.level === level);
      delays.push(wire.changedAt - (await desktop.console.evaluate<number>('movedAt')));
    }
    print('24 lights, fader to wire, median ms', delays.sort((a, b) => a - b)[15] ?? 0, 'at most 100');
  } finally {
    receiver.close();
    await desktop.close();
    rmSync(desktop.folder, { recursive: true, force: true });
  }
}
