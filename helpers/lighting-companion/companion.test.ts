/*
 * Runs a real companion against sockets that collect its sACN and Art-Net packets, and checks what
 * a stage would see byte by byte. Most tests go through `onStage()`, which brings the scene `lit`
 * onto the wire; then a console leaves, returns or gives way to another, and the packets that
 * follow are compared with `lit`, `dark` or `home`. The order of requests matters: routes go in
 * before output is armed, as they can't be changed afterwards. The received packets are a live
 * array, so tests poll it, and empty it in place to look only at what comes next.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { defaultConsoleWorkspace } from '../../app/shared/lighting/console-workspace.ts';
import type { LightingShow } from '../../app/shared/lighting/show.ts';
import { cue, light, scene, showWith, wheel } from '../../app/shared/lighting/testing/shows.ts';
import { newFolder, openCompanion, openReceiver } from './testing/companion.ts';

const show = showWith({
  scenes: [scene('lit', { dim: { intensity: 1 }, head: { intensity: 1, red: 1, tilt: 1 } })],
  cueLists: [{ id: 'list', name: 'Service', tracking: false, cues: [cue(1, 'lit')] }],
});
const recall = { type: 'scene', id: 'lit' } as const;
const lit = [255, 0, 0, 0, 128, 0, 255, 255, 255, 200];
/** The head stays where it points, with its shutter as it must be. Its red goes, which a blackout would leave. */
const dark = [0, 0, 0, 0, 128, 0, 255, 0, 0, 200];
/**
 * What a fresh engine sends before anything is recalled. Index 6 is the tilt: 255 in `lit` and
 * `dark`, but 0 here, which tells an output that ended dark from one that began anew.
 */
const home = [0, 0, 0, 0, 128, 0, 0, 0, 0, 200];

const sacnSlots = (packet?: Buffer) => [...(packet?.subarray(126, 136) ?? [])];
const hex = (packet: Buffer | undefined, from: number, to: number) => packet?.toString('hex', from, to);
/**
 * Counts the packets whose options byte says that the stream is over.
 */
const ends = (packets: readonly Buffer[]) => packets.filter((packet) => packet[112] === 0x40).length;

/**
 * Resolves only when the newest packet shows `lit`, so a test can change something at once.
 * Packets from before that may still be in the array.
 */
async function onStage() {
  const [desk, sacn] = await Promise.all([openCompanion(), openReceiver('sacn')]);
  await desk.order('/routes', [sacn.route]);
  await desk.play(show, recall);
  await expect.poll(() => sacnSlots(sacn.packets.at(-1))).toEqual(lit);
  return { ...desk, ...sacn };
}
type Stage = Awaited<ReturnType<typeof onStage>>;

test('sends nothing before it is armed, then every route at every tick', async () => {
  const { order, status, arm } = await openCompanion();
  const [sacn, artnet, empty] = await Promise.all([
    openReceiver('sacn', { priority: 120 }),
    openReceiver('artnet'),
    openReceiver('sacn', { universe: 9 }),
  ]);
  await order('/routes', [sacn.route, artnet.route, empty.route]);
  await order('/show', show);
  await order('/command', recall);
  await order('/disarm');
  // The engine ticks from its first command on, armed or not. Waiting for frames proves that
  // nothing was sent although there was something to send.
  await expect.poll(async () => (await status()).snapshot?.telemetry.frames).toBeGreaterThan(4);
  expect([(await status()).sent, sacn.packets, artnet.packets]).toEqual([0, [], []]);

  await arm();
  // The slowest of the three receivers counts: the sequence checks below need three packets from
  // it.
  await expect.poll(() => Math.min(...[sacn, artnet, empty].map(({ packets }) => packets.length))).toBeGreaterThan(2);
  const [first] = sacn.packets;
  // 126 bytes of header and 512 slots. The Art-Net packet below has 18 and 512, which makes 530.
  expect(first).toHaveLength(638);
  expect(hex(first, 0, 22)).toBe('001000004153432d45312e3137000000726e00000004');
  expect(hex(first, 38, 44)).toBe('725800000002');
  expect(hex(first, 108, 126)).toBe('78000000000102720b02a100000001020100');
  expect(sacnSlots(first)).toEqual(lit);
  expect(artnet.packets[0]).toHaveLength(530);
  expect(hex(artnet.packets[0], 0, 18)).toBe('4172742d4e6574000050000e010002010200');
  expect([...(artnet.packets[0]?.subarray(18, 28) ?? [])]).toEqual(lit);
  // The show has no lights in universe 9, yet its route carries a full frame of zeros.
  expect(empty.packets[0]?.subarray(126)).toEqual(Buffer.alloc(512));
  expect(empty.packets.slice(0, 3).map((packet) => packet[111])).toEqual([0, 1, 2]);
  expect(artnet.packets.slice(0, 3).map((packet) => packet[12])).toEqual([1, 2, 3]);
});

// `release()` and `close()` both come down to `disarm()`, so the three ways must leave the same
// packets behind.
test.each<[string, (stage: Stage) => unknown]>([
  ['Output Off', ({ order }) => order('/disarm')],
  ['a console that leaves', ({ order }) => order('/disconnect')],
  ['quitting', ({ companion }) => companion.close()],
])('%s ends the output dark', async (_, end) => {
  const stage = await onStage();
  await end(stage);
  await expect.poll(() => ends(stage.packets)).toBe(3);
  // The last seven packets are one lit frame, three dark ones and three that also end the stream.
  // A lit frame that slipped in between or came afterwards would shift this window.
  expect(stage.packets.slice(-7).map((packet) => [sacnSlots(packet), packet[112]])).toEqual([
    [lit, 0],
    ...Array(3).fill([dark, 0]),
    ...Array(3).fill([dark, 0x40]),
  ]);
  const { armed, sent } = stage.companion.status();
  // Output is off already, so `disarm()` returns before it sends dark frames again, and the count
  // stays as it was.
  await stage.companion.disarm();
  expect([armed, stage.companion.status().sent]).toEqual([false, sent]);
});

test('a second console takes nothing over, and gets an empty companion when the first has left', async () => {
  const { ask, order, status, route } = await onStage();
  const second = { client: 'second' };
  expect(await ask('/disarm', {}, second)).toEqual({
    code: 409,
    text: 'Another lighting console owns this companion.',
  });
  // The answer isn't looked at. That output is still armed below shows that a stranger's goodbye
  // releases nothing.
  await ask('/disconnect', {}, { client: 'third' });
  expect(await ask('/disarm', {}, { bearer: 'f'.repeat(64) })).toEqual({ code: 401, text: 'Pairing required.' });
  expect((await status()).armed).toBe(true);

  await order('/disconnect');
  // The first one's last status read comes late.
  expect((await ask('/status')).code).toBe(409);
  // Routes outlive the console. The engine it left may still be running for a page that returns,
  // but the status reads only the current engine, so the newcomer gets no snapshot.
  const found = await status('second');
  expect(found).toMatchObject({ armed: false, routes: [route] });
  expect(found.snapshot).toBeUndefined();
});

// What was on stage is kept only if output was on when the console left. A renamed show counts as
// the same one, since labels are ignored; after Output Off, or with other scenes, a new engine
// starts from `home`.
test.each<[string, LightingShow, (stage: Stage) => unknown, readonly number[]]>([
  ['finds what it showed', { ...show, name: 'Renamed' }, () => {}, lit],
  ['begins dark after Output Off', show, ({ order }) => order('/disarm'), home],
  ['begins dark with another show', { ...show, scenes: [], cueLists: [] }, () => {}, home],
])('a page that comes back %s', async (_, next, before, expected) => {
  const stage = await onStage();
  await before(stage);
  await stage.order('/disconnect');
  await expect.poll(() => ends(stage.packets)).toBe(3);
  // Emptied in place, because the receiver goes on filling this very array.
  stage.packets.length = 0;

  const asked = (path: string, body: object = {}) => stage.ask(path, body, { client: 'reloaded' });
  const done = { code: 200, text: '{}' };
  expect(await asked('/disarm')).toEqual(done);
  expect(await asked('/show', next)).toEqual(done);
  // A new engine must have produced a frame within the last 500 ms before arming is accepted, so
  // the first attempts may be refused.
  await expect.poll(() => asked('/arm', { confirm: true })).toEqual(done);
  await expect.poll(() => stage.packets.length).toBeGreaterThan(3);
  // Checks from the first packet on, so a single frame of another look before the right one fails
  // too.
  expect(stage.packets.map(sacnSlots)).toEqual(stage.packets.map(() => expected));
});

describe('a stage that is left lit', () => {
  const reload = ({ order }: Stage) => order('/disconnect', { stayLit: true });
  const next = (stage: Stage) => (path: string, body?: object) => stage.ask(path, body, { client: 'next' });
  // Has neither `playback` nor `wasHeard`. It is recognised by its show alone, and the companion
  // adds the playback of the engine that was left.
  const manyGroups = { type: 'global-snapshot', data: { show, workspace: defaultConsoleWorkspace() } };

  const edited = { ...show, scenes: [...show.scenes, scene('new', {})], cueLists: [] };
  // `wasHeard` is enough to go on with the engine that was left, though this show differs from the
  // one it plays.
  const heardBefore = {
    type: 'global-snapshot',
    data: { show: edited, workspace: defaultConsoleWorkspace() },
    wasHeard: true,
  };
  const playing = {
    ...{ baseLook: {}, target: show.scenes[0]?.look, delayRemaining: 0, fadeRemaining: 9000, fadeCurve: 'linear' },
    ...{ followRemaining: null, paused: false, activeScene: 'lit', listId: '', cueIndex: -1, sceneId: 'lit' },
    ...{ places: [], effectPhases: [], speed: 1, tempo: null },
  };
  // The fade has 9000 ms to go and the snapshot is 9000 ms old, so the look must be fully up at
  // once, although it starts from an empty one.
  const recalledIn = (show: LightingShow) => ({
    type: 'global-snapshot',
    data: { show, workspace: defaultConsoleWorkspace(), playback: playing },
    agoMs: 9000,
  });

  test.each<[string, (stage: Stage) => unknown, string, object]>([
    ['was reloaded', reload, '/show', show],
    ['fell silent', ({ fallSilent }) => fallSilent(), '/show', show],
    ['has many groups dimmed', reload, '/command', manyGroups],
    ['has edited its show meanwhile', reload, '/command', heardBefore],
    ['has recalled a snapshot meanwhile', reload, '/command', recalledIn(show)],
    ['has recalled an older show meanwhile', reload, '/command', recalledIn(edited)],
  ])('never blinks while the page of a console that %s comes back', async (_, leave, path, begin) => {
    const stage = await onStage();
    const asked = next(stage);
    // Emptied before the console leaves, so that the whole handover is compared below.
    stage.packets.length = 0;
    await leave(stage);
    // The lights are still on here: output that goes on without a console is reported as not
    // armed.
    await expect.poll(async () => (await asked('/status')).text).toContain('"armed":false');
    // Without `stayLit` this would end the output. With it, `disarm()` returns at once as long as
    // the stage is waiting for its next page.
    await asked('/disarm', { stayLit: true });
    await asked(path, begin);
    await expect.poll(() => asked('/arm', { confirm: true })).toMatchObject({ code: 200 });
    expect((await asked('/status')).text).toContain('"armed":true');
    const { length } = stage.packets;
    // Twenty packets more, to catch a blink that comes only after the new page has armed.
    await expect.poll(() => stage.packets.length).toBeGreaterThan(length + 20);
    expect(stage.packets.map((packet) => [sacnSlots(packet), packet[112]])).toEqual(stage.packets.map(() => [lit, 0]));
  });

  // The last case passes the 60 seconds for which a stage waits for its console.
  test.each<[string, (stage: Stage) => unknown]>([
    ['keeps output off', (stage) => next(stage)('/disarm', {})],
    ['has another show', (stage) => next(stage)('/show', { ...show, scenes: [], cueLists: [] })],
    ['never comes', () => vi.advanceTimersByTimeAsync(61_000)],
  ])('goes dark for a console that %s', async (_, come) => {
    const stage = await onStage();
    // Must come before `reload`, or the waiting time would run on the real clock.
    // `shouldAdvanceTime` keeps the faked timers moving, which the engine's ticks need as well.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    await reload(stage);
    await come(stage);
    await expect.poll(() => ends(stage.packets)).toBe(3);
    // The dark frame comes from the engine that was left, even when another show arrives:
    // `disarm()` reads it before that engine is dropped. So the head keeps its tilt instead of
    // swinging to `home`.
    expect(sacnSlots(stage.packets.at(-1))).toEqual(dark);
  });
});

test('GO on the last cue is told for a moment, and the stage stays lit', async () => {
  const { order, status } = await onStage();
  const go = { type: 'cue', listId: 'list', operation: 'go' };
  await order('/command', go);
  // The list has one cue, so the second GO finds none. The refusal shows up in the status for a
  // while, not as a failed request.
  await order('/command', go);
  await expect.poll(status).toMatchObject({ armed: true, error: 'No next cue; select a cue to restart' });
  await expect.poll(async () => (await status()).error).toBeUndefined();
  expect((await status()).snapshot?.universes[1]?.slice(0, 10)).toEqual(lit);
});

test('refuses to arm without a show, in the middle of an edit, with a light of named choices, and as a simulation', async () => {
  const { route } = await openReceiver('sacn');
  const refusal = async (desk: Awaited<ReturnType<typeof openCompanion>>) =>
    (await desk.ask('/arm', { confirm: true })).text;
  const [real, simulated] = [await openCompanion(), await openCompanion({ simulation: true })];
  // Without a route, `arm()` would refuse the real one for that, before it looks at engine frames.
  for (const { order } of [real, simulated]) await order('/routes', [route]);
  expect(await refusal(real)).toContain('fresh engine frames');
  await real.order('/show', showWith({ profiles: [wheel], fixtures: [light('wheel', 'wheel', 1)] }));
  await expect.poll(() => refusal(real)).toContain('simulation-only');
  // No tick takes the edit meanwhile.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now() - 1000);
  await real.order('/command', { type: 'edit', show: showWith({ profiles: [wheel], fixtures: [] }) });
  expect(await refusal(real)).toBe('Another lighting change is pending');
  clock.mockRestore();
  // With the clock running again the edit is taken, which removes the light with named choices,
  // and arming succeeds.
  await real.arm();
  await simulated.order('/show', show);
  expect(await refusal(simulated)).toContain('sends nothing');
});

describe('routes', () => {
  const route = {
    universe: 1,
    protocol: 'sacn',
    address: 1,
    interface: '127.0.0.1',
    destination: '127.0.0.1',
    priority: 100,
  };

  // Applied to the second of two routes. The last change leaves protocol, address, interface and
  // destination alike, so both would send to the same place.
  test.each([
    [{ universe: 17 }, 'Choose a show universe from 1 to 16.'],
    [{ address: 0 }, 'Choose the sACN universe from 1 to 63999.'],
    [{ protocol: 'artnet', address: 32_768 }, 'Choose the Art-Net address from 0 to 32767.'],
    [{ destination: 'lights.example' }, 'The destination must be an IPv4 address, such as 192.168.1.50.'],
    [{ interface: '203.0.113.9' }, 'Choose a network interface of this computer.'],
    [{ universe: 2 }, 'Another route sends to that address already.'],
  ])('a list with %o is refused whole', async (change, text) => {
    const { ask, status } = await openCompanion();
    expect(await ask('/routes', [route, { ...route, ...change }])).toEqual({ code: 400, text });
    // The first route is valid by itself, but must not be kept either.
    expect((await status()).routes).toEqual([]);
  });

  test('stay while armed, and outlast a restart under the same source id', async () => {
    const [folder, sacn] = [newFolder(), await openReceiver('sacn')];
    const before = await openCompanion({ folder });
    await before.order('/routes', [sacn.route]);
    await before.play(show);
    expect((await before.ask('/routes', [])).code).toBe(400);
    await before.companion.close();
    await expect.poll(() => ends(sacn.packets)).toBe(3);
    // Empties the array and keeps the first old packet, so the comparison below can't match a
    // packet from before the restart.
    const [old] = sacn.packets.splice(0);

    await (await openCompanion({ folder })).play(show);
    await expect.poll(() => hex(sacn.packets[0], 22, 38)).toBe(hex(old, 22, 38));
  });

  test('go with their network card to its new address; one that is gone keeps only itself dark', async () => {
    const folder = newFolder();
    const { route: there, packets } = await openReceiver('sacn');
    // Both go to the same receiver; the addresses 7 and 8 tell their packets apart.
    const before = { ...there, interface: '203.0.113.9', address: 7 };
    const gone = { ...there, interface: '203.0.113.10', address: 8 };
    const cards = { '203.0.113.9': 'lo', '203.0.113.10': 'eth99' };
    writeFileSync(join(folder, 'routes.json'), JSON.stringify({ routes: [before, gone], cards }));
    const { play, status } = await openCompanion({ folder });
    await expect.poll(async () => (await status()).routes[0]?.interface).toBe('127.0.0.1');
    await play(show, recall);
    await expect.poll(() => sacnSlots(packets.at(-1))).toEqual(lit);
    // A missing interface stops arming only when no other route or USB interface is usable.
    expect(await status()).toMatchObject({ armed: true, missing: [expect.stringContaining('203.0.113.10 is gone')] });
    expect(new Set(packets.map((packet) => packet.readUInt16BE(113)))).toEqual(new Set([7]));
    expect(JSON.parse(readFileSync(join(folder, 'routes.json'), 'utf8')).routes[0].interface).toBe('127.0.0.1');
  });

  test('whose interfaces have all gone keep output off, and can be removed one by one', async () => {
    const folder = newFolder();
    const gone = [1, 2].map((address) => ({ ...route, address, interface: '203.0.113.9' }));
    writeFileSync(join(folder, 'routes.json'), JSON.stringify({ routes: gone }));
    const { ask, order, status } = await openCompanion({ folder });
    await order('/show', show);
    expect((await status()).error).toContain('203.0.113.9 is gone');
    expect((await ask('/arm', { confirm: true })).text).toContain('203.0.113.9 is gone');
    // A new route from this interface would be refused, but one that is in the list already may
    // stay while others are removed.
    await order('/routes', gone.slice(1));
    await order('/routes', []);
    expect((await status()).error).toBeUndefined();
  });

  test('that can’t be read are set aside before new ones are saved', async () => {
    const folder = newFolder();
    writeFileSync(join(folder, 'routes.json'), '{"routes": [');
    await (await openCompanion({ folder })).order('/routes', [route]);
    expect(readFileSync(join(folder, 'routes.json.corrupt'), 'utf8')).toBe('{"routes": [');
  });
});
