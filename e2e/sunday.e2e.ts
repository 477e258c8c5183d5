import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { MultitrackStatus } from '../app/shared/multitrack.ts';
import { desktopForTests } from './fixture.ts';
import { until } from './patience.ts';
import { Film } from './peers/film.ts';
import { needs } from './peers/needs.ts';
import { SOUND_RATE } from './peers/sound-server.ts';
import { openSundayBooth, type SundayBooth } from './sunday-booth.ts';
import { lastTakeFolder, PROJECT, showTakes } from './take-booth.ts';

/** Seconds. A busy computer drops sound and pictures for a moment; whoever waits for another process waits longer. */
const GAP = 1;
/** The first light in the first cue. */
const GATHERING = [255, 128, 0];

// Small screens: without a graphics card, every point of them is taken from the others' time.
const desktop = await desktopForTests({
  screens: [
    { width: 1280, height: 800 },
    { width: 640, height: 360 },
  ],
  prepare: async () => {},
});
let booth: SundayBooth;
afterAll(() => booth?.close());

const step = () => booth.phone.getByRole('button', { name: 'LINES +', exact: true }).tap();
const light = () => booth.olad?.last(1)?.slice(0, 3);
const take = (name: string) => new Film(join(lastTakeFolder(desktop), name));
/** A host that is just starting again answers no page. */
const recording = () =>
  until('the host to tell of the take', () =>
    desktop.console.evaluate<MultitrackStatus>(`corvellanDesktop.multitrack({ op: 'status' })`).catch(() => undefined),
  );

const longest = (gaps: readonly number[]): number => gaps.reduce((most, gap) => Math.max(most, gap), 0);

function longestSilence(samples: Float32Array): number {
  let from = 0;
  let most = 0;
  for (const [at, sample] of samples.entries()) {
    if (Math.abs(sample) > 0.01) from = at;
    else most = Math.max(most, at - from);
  }
  return most / SOUND_RATE;
}

type Watched = 'sound' | 'stream' | 'lights' | 'take';

/** What had a gap until the work was done. */
async function gapsDuring(work: () => Promise<void>): Promise<readonly Watched[]> {
  const { sound, stream, olad } = booth;
  const heard = sound.record('Headphones');
  const [frames, pauses] = [(await stream.frames()).length, olad?.pauses(1).length ?? 0];
  const taken = (await recording()).frames;
  const from = Date.now();
  await work();
  const seconds = (Date.now() - from) / 1000;
  const sent = (await stream.frames()).slice(frames - 1).map(({ at }) => at);
  const gaps: Record<Watched, number> = {
    sound: longestSilence(await heard()),
    stream: longest(sent.map((at, place) => at - (sent[place - 1] ?? at))),
    lights: longest(olad?.pauses(1).slice(pauses) ?? []) / 1000,
    take: seconds - ((await recording()).frames - taken) / SOUND_RATE,
  };
  return (Object.keys(gaps) as Watched[]).filter((one) => gaps[one] > GAP);
}

test('everything runs at once, and a phone steps the song', async (context) => {
  needs(context, 'root', 'a network namespace');
  booth = await openSundayBooth(desktop, { fps: 10 });
  await booth.prepare();
  await booth.startAll();
  await step();
  await desktop.projector.reads('grace that taught my heart to fear');
  await expect.poll(light).toEqual(GATHERING);
  expect(await recording()).toMatchObject({ active: true, error: '' });
  await desktop.photograph('sunday');
});

test('a plug-in that dies leaves the sound dry', async () => {
  const gaps = await gapsDuring(async () => {
    desktop.kill('plugins');
    await desktop.console.reads('Voice 1: VST3 worker stopped; audio bypassed');
  });
  expect(gaps).toEqual([]);
});

test('a service that dies comes back, and so do the phones', async () => {
  const gaps = await gapsDuring(async () => {
    desktop.kill('service');
    await until('the phone to step again', async () => {
      await step();
      return (await desktop.projector.words()).includes('Through many dangers');
    });
  });
  expect(gaps).toEqual([]);
});

test('an encoder that dies is named, and the stream comes back by itself', async () => {
  const gaps = await gapsDuring(async () => {
    desktop.kill('encoder');
    // Where troubles stand until they are mended: what a phone does takes the activity line from any news.
    await desktop.console.reads('Platform gets no stream: Local encoder unavailable');
    await until('the stream to come back', async () => !(await desktop.console.words()).includes('gets no stream'));
  });
  expect(gaps.filter((one) => one !== 'stream')).toEqual([]);
});

test('a companion that dies brings its look back', async () => {
  const gaps = await gapsDuring(async () => {
    desktop.kill('companion');
    const frames = booth.olad?.pauses(1).length ?? 0;
    const hasMore = () => (booth.olad?.pauses(1).length ?? 0) > frames + 200;
    await expect.poll(() => hasMore() && light(), { timeout: 90_000 }).toEqual(GATHERING);
  });
  expect(gaps).toEqual(['lights']);
});

test('a host that dies takes the recording with it, whose files play, and nothing else', async () => {
  await desktop.file('Save Project');
  await desktop.console.reads(`Project saved to ${PROJECT}`);
  await showTakes(desktop);
  const gaps = await gapsDuring(async () => {
    desktop.kill('host');
    await desktop.console.reads('TAKE STOPPED');
  });
  expect(gaps).toEqual(['take']);
  expect(longestSilence(await take('002-Voice 2.wav').sound())).toBeLessThan(GAP);
});

/** What the project file holds of every workspace, but for a clock that runs. */
function saved() {
  const { sections } = JSON.parse(readFileSync(join(desktop.folder, PROJECT), 'utf8')).workspace;
  sections.workspace.core.compositionTime = 0;
  return sections;
}

test('quitting in the middle of it leaves no process, and then the project brings every workspace back', async () => {
  const before = saved();
  expect(await desktop.quit()).toBe(0);
  await expect.poll(() => desktop.processes()).toEqual([]);
  await desktop.start();
  const words = () => desktop.console.words().catch(() => '');
  await expect.poll(words, { timeout: 90_000 }).toContain('Resumed Sunday Service');

  desktop.launch(join(desktop.folder, PROJECT));
  await desktop.console.press('Don’t Save');
  await desktop.console.reads('Sunday Service opened');
  // A project leaves the operator in the workspace in front, which it notes all the same.
  await desktop.console.open('Live');
  await desktop.file('Save Project');
  await desktop.console.reads(`Project saved to ${PROJECT}`);
  expect(saved()).toEqual(before);
});
