/*
 * Drives the manager through its public requests, with worker processes that load, play, crash and
 * hang. Each test opens a manager of its own, with its own catalogue file, on the plug-in folder
 * set up here or on a second one. The first test must run before the others: it scans the folder
 * and keeps the saved catalogue, from which the later ones take their plug-ins without scanning
 * again.
 */
import { readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { PluginFolder } from '../../../e2e/peers/plugins.ts';
import type { Vst3Insert } from '../../shared/vst3-chains.ts';
import type { Vst3Bridge, Vst3MidiEvent } from '../../shared/vst3-request.ts';
import { Vst3Manager } from './vst3-manager.ts';
import { Worker } from './vst3-worker.ts';

const integrityRoot = fileURLToPath(new URL('../../../build/runtime', import.meta.url));
const folder = await PluginFolder.with('ZamComp', 'ZaMaximX2', 'Test Level', 'Test Organ', 'Test Crash');
afterAll(() => folder.close());

const chain = 'voice';
/**
 * Numbers the catalogue files, so that a failure noted in one test doesn't reach another.
 */
let catalogs = 0;

/** A busy computer takes longer to load a plug-in than an operator would wait for one. */
class PatientWorker extends Worker {
  /**
   * Only loading and scanning get more time. A block keeps the limit it was given, which the test
   * with a stopped process relies on.
   */
  override call(op: string, fields: object, milliseconds: number): Promise<unknown> {
    return super.call(op, fields, op === 'load' || op === 'scan' ? 80_000 : milliseconds);
  }
}

function open({ catalog = '', blockMs = 20_000, roots = [folder.path] } = {}) {
  const catalogFile = join(folder.path, `catalog-${++catalogs}.json`);
  writeFileSync(catalogFile, catalog);
  const workers: Worker[] = [];
  // `push` returns the new length, so one less is the place of the worker just added. The list
  // keeps the workers in the order they were made, and tests count starts by its length.
  const workerFactory = (exe: string) => workers[workers.push(new PatientWorker(exe)) - 1] as Worker;
  const manager = new Vst3Manager({ integrityRoot, catalogFile, roots, blockMs, workerFactory });
  onTestFinished(() => manager.close());
  const ask = ((request) => manager.request(request)) as Vst3Bridge;
  const load = (...plugins: Vst3Insert[]) => ask({ op: 'load', chain, plugins, sampleRate: 48_000 });
  const play = (pcm: Float32Array = new Float32Array(2048).fill(0.5)) => ask({ op: 'process', chain, pcm });
  // Goes to the newest worker. Without a process id, `NaN` makes `process.kill` throw, where 0
  // would signal the test's own process group.
  const signal = (name: NodeJS.Signals) => process.kill(workers.at(-1)?.pid ?? Number.NaN, name);
  return { manager, ask, load, play, signal, workers, saved: () => readFileSync(catalogFile, 'utf8') };
}

/** What the first scan has found. The other tests begin with it, as a second start does. */
let catalog = '';
/**
 * Looks the module up by its full path in the saved catalogue and takes its first class, so it
 * works only once the first test has filled `catalog`.
 */
const named = (name: string): Vst3Insert => JSON.parse(catalog).records[join(folder.path, `${name}.vst3`)].plugins[0];

test('a scan finds effects and instruments, and leaves a module that crashed alone until it is retried', async () => {
  const first = open();
  const { plugins, errors } = await first.manager.scan();
  expect(plugins.map(({ name, instrument }) => `${name} ${instrument}`).sort()).toEqual([
    ...['Test Level false', 'Test Organ true', 'ZaMaximX2 false', 'ZamComp false'],
  ]);
  expect(errors).toMatchObject([{ name: 'Test Crash.vst3', error: 'VST3 worker stopped; audio bypassed' }]);
  catalog = first.saved();

  // The ready modules have the same fingerprints as before and the crashed one is left alone, so a
  // plain scan starts no worker. With `retry` only the crashed one is probed again, which makes
  // one.
  const { ask, workers } = open({ catalog });
  expect((await ask({ op: 'status' })).plugins).toEqual(plugins);
  await ask({ op: 'scan', retry: false });
  expect(workers).toHaveLength(0);
  await ask({ op: 'scan', retry: true });
  expect(workers).toHaveLength(1);
});

test('a module that has changed is scanned again; the end of the program meanwhile is not held against it', async () => {
  const other = await PluginFolder.with('ZamComp');
  onTestFinished(() => other.close());
  const { manager, workers, saved } = open({ roots: [other.path] });
  await manager.scan();
  // One more file in the module is one more entry in its fingerprint, so the ready record no
  // longer matches.
  writeFileSync(join(other.moduleOf('ZamComp'), 'update'), '');
  utimesSync(join(other.moduleOf('ZamComp'), 'update'), 1, 1);
  // Not awaited, since the catalogue has to be read while the probe still runs.
  void manager.scan();
  // The second worker is made only after the `scanning` record was saved, so from here on the file
  // shows a scan under way.
  await expect.poll(() => workers, { interval: 1 }).toHaveLength(2);
  // What a power cut would leave.
  const afterCut = await open({ catalog: saved() }).ask({ op: 'status' });
  // Waits for the scan to end. Its probe answers `CANCELLED`, which removes the record instead of
  // marking it as failed.
  await manager.close();
  expect(afterCut.errors).toMatchObject([{ error: 'Previous scan was interrupted' }]);
  expect(saved()).not.toContain('failed');

  // The fingerprint refuses the link before any worker is started, and the refusal becomes the
  // module's error.
  symlinkSync('/usr', join(other.moduleOf('ZamComp'), 'link'));
  expect((await open({ roots: [other.path] }).manager.scan()).errors[0]?.error).toContain('symbolic links');
});

test('what was turned while no sound ran is in the state, and sounds in the next process', async () => {
  const { ask, load, play, workers } = open({ catalog });
  await load(named('Test Level'));
  const parameters = await ask({ op: 'parameters', chain, index: 0 });
  expect(parameters).toMatchObject([{ name: 'Level', value: 1 }]);
  expect(await ask({ op: 'parameter', chain, index: 0, parameter: parameters[0]?.id ?? 0, value: 0.25 })).toBe('0.25');
  await load(...(await ask({ op: 'state', chain })));
  // Polled, because the first process is retired once the second has loaded and need not have
  // ended when the load returns.
  await expect.poll(() => workers.map(({ closed }) => closed)).toEqual([true, false]);
  // The default input of 0.5 at a level of 0.25 gives 0.125 in every sample.
  expect(new Set(await play())).toEqual(new Set([0.125]));
  await expect(ask({ op: 'editor', chain, index: 0 })).rejects.toThrow(/no editor|no screen/);
});

test('the largest state that can be saved is loaded', async () => {
  const { load } = open({ catalog });
  const controller = new Array(8 * 2 ** 20).fill(255);
  await expect(load({ ...named('Test Level'), state: { controller } })).resolves.toEqual({ latency: 0 });
});

test.each(['nan', '1e9'])('a plug-in that gives %s leaves the sound dry, not silent', async (level) => {
  const { load, play } = open({ catalog });
  // Written as `latin1` below, so that each character becomes exactly one byte.
  const lost = `__dpf_parameters_begin__\0Level\0${level}\0__dpf_parameters_end__\0\xfe`;
  await load({ ...named('Test Level'), state: { component: [...Buffer.from(lost, 'latin1')] } });
  // 0.5 is the untouched input; silence would be 0.
  expect(new Set(await play())).toEqual(new Set([0.5]));
});

test('an instrument lists its own parameters, not one for each of MIDI’s controllers', async () => {
  const { ask, load } = open({ catalog });
  await load(named('Test Organ'));
  expect((await ask({ op: 'parameters', chain, index: 0 })).map(({ name }) => name)).toEqual(['Level']);
});

test('a mono plug-in with a side chain hears the middle, and feeds both sides', async () => {
  const { load, play } = open({ catalog });
  await load(named('ZamComp'));
  // Samples alternate between left and right: 0 on the left and 0.02 on the right, so the middle
  // is 0.01. Both samples of the last frame must come close to it.
  const played = await play(Float32Array.from({ length: 2048 }, (_, place) => (place % 2) * 0.02));
  for (const sample of played.slice(-2)) expect(sample).toBeCloseTo(0.01, 3);
});

test.each([false, true])('a click is as late as the plug-in says, with bypass %s', async (value) => {
  const { ask, load, play } = open({ catalog });
  const { latency } = await load(named('ZaMaximX2'));
  await ask({ op: 'bypass', chain, index: 0, value });
  await play(new Float32Array(2048));
  // Samples 200 and 201 are the two sides of frame 100. With a latency of 480 the click is due at
  // frame 580, still inside this block of 1024 frames.
  const played = await play(new Float32Array(2048).fill(0.1, 200, 202));
  expect(latency).toBe(480);
  // Halving a sample's place gives its frame: 1160 / 2 - 100 - 480 = 0. Bypassed, the click must
  // be exactly on time; otherwise it may be one frame off.
  expect(Math.abs(played.findIndex((sample) => sample > 0.01) / 2 - 100 - latency)).toBeLessThanOrEqual(value ? 0 : 1);
  expect(await ask({ op: 'state', chain })).toMatchObject([{ bypass: value }]);
});

test('a note begins and ends at its frame; wheel and bend arrive', async () => {
  const { ask, load } = open({ catalog });
  await load(named('Test Organ'));
  // Deliberately not in order of `offset`: the note's end at 200 is listed before its beginning at
  // 100.
  const events: Vst3MidiEvent[] = [
    { type: 0, channel: 0, number: 60, value: 0, offset: 200 },
    { type: 1, channel: 0, number: 60, value: 1, offset: 100 },
    { type: 2, channel: 3, number: 1, value: 1, offset: 10 },
    { type: 3, channel: 0, number: 0, value: 0, offset: 50 },
  ];
  const pcm = await ask({ op: 'process', chain, instrument: true, pcm: new Float32Array(512), events });
  // The left side shows the note, heard from frame 100 up to and including 199.
  expect([99, 100, 199, 200].map((frame) => pcm[frame * 2])).toEqual([0, 0.25, 0.25, 0]);
  // The right side shows the other two events: up at frame 10, down again at frame 50.
  expect([9, 10, 49, 50].map((frame) => pcm[frame * 2 + 1])).toEqual([0, 1, 1, 0]);
});

// A killed process is noticed because it ends. A stopped one stays alive and only the time limit
// finds it, hence the short 200 ms.
test.each([
  ['SIGKILL', 20_000, 'VST3 worker stopped; audio bypassed'],
  ['SIGSTOP', 200, 'VST3 worker timed out; audio bypassed'],
] as const)('after %s the chain is left alone until it is retried', async (name, blockMs, sentence) => {
  const { ask, load, play, signal } = open({ catalog, blockMs });
  await load(named('Test Level'));
  signal(name);
  await expect(play()).rejects.toThrow(sentence);
  await expect(load(named('Test Level'))).rejects.toThrow('skipped after a previous failure');
  // The failed block has marked the module, so a load is refused until this scan probes it
  // successfully.
  await ask({ op: 'scan', retry: true });
  await load(named('Test Level'));
});

test('neither too many blocks nor a load that was overtaken is held against a plug-in', async () => {
  const { ask, load, play } = open({ catalog });
  // Both requests register before either gets to load, so the first is already overtaken when its
  // worker answers.
  const [first] = await Promise.allSettled([load(named('ZamComp')), load(named('Test Level'))]);
  expect(first).toMatchObject({ reason: { message: 'Plugin load superseded' } });
  const blocks = await Promise.allSettled(Array.from({ length: 14 }, () => play()));
  // Thirteen blocks may wait at once; the fourteenth, at place 13, is the first refused.
  expect(blocks.map(({ status }) => status).indexOf('rejected')).toBe(13);
  // The one error is the crashed module that the catalogue brought along.
  expect((await ask({ op: 'status' })).errors).toHaveLength(1);
});

test('refuses what it must not load or pass on', async () => {
  const { manager, load } = open({ catalog });
  const level = named('Test Level');
  await load(level);
  const loading = (change: object) => ({ op: 'load', sampleRate: 48_000, plugins: [{ ...level, ...change }] });
  const note = { type: 1, channel: 0, number: 60, value: 1 };
  // Lacks `viewportWidth`, which the case below adds with a value that is refused.
  const place = { x: 0, y: 0, viewportHeight: 1, clipLeft: 0, clipTop: 0, clipRight: 1, clipBottom: 1 };
  for (const [request, sentence] of [
    [loading({ path: `${level.path}-gone` }), 'Saved VST3 plugin is no longer installed'],
    [loading({ path: '/usr/lib/vst3/ZamComp.vst3' }), 'must be installed in a standard VST3 folder'],
    [loading({ classId: '0'.repeat(32) }), 'Saved VST3 effect class is unavailable or skipped'],
    [{ ...loading({}), sampleRate: 8000 }, 'Invalid plugin chain'],
    [{ op: 'process', pcm: new Float32Array(2047) }, 'Invalid audio block'],
    [{ op: 'process', events: [{ ...note, offset: 1024 }] }, 'Invalid instrument MIDI block'],
    [{ op: 'process', instrument: true }, 'Instrument block requires an instrument chain'],
    [{ op: 'parameter', index: 0, parameter: 0, value: 2 }, 'Invalid plugin action'],
    [{ op: 'editor-dock', index: 0, parent: '1', ...place, viewportWidth: 0 }, 'Invalid viewport'],
    [{ op: 'state', chain: 'other' }, 'Plugin chain unavailable; audio bypassed'],
  ] as const) {
    // `chain` comes first, so that a case can name another one.
    await expect(manager.request({ chain, ...request })).rejects.toThrow(sentence);
  }
});
