/*
 * Builds one song in the recorder, step by step: drum hits and an imported tone, microphone takes,
 * an installed instrument, and at last a restart and a second account. Each test goes on with the
 * song that the one before it left, so they need their order. Sound is judged from outside the
 * page where a file exists, by letting ffmpeg measure the master mix, and otherwise by the page's
 * meters. `desk` and `home` are set while the desktop is prepared, and the helpers can't be called
 * before that.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { defaultAudioChannel } from '../app/ui/mixer/model/channel.ts';
import type { Page } from './door.ts';
import { desktopForTests } from './fixture.ts';
import { until } from './patience.ts';
import { PluginFolder } from './peers/plugins.ts';
import { openBoothSound, tone } from './peers/sound-server.ts';

const sound = await openBoothSound();
const plugins = await PluginFolder.with('Test Organ');
afterAll(() => Promise.all([sound.close(), plugins.close()]));

let desk: Page;
let home: string;

const desktop = await desktopForTests({
  async prepare(desktop) {
    home = join(desktop.folder, 'home');
    mkdirSync(join(home, 'Downloads'), { recursive: true });
    // Set before the start, so that the program finds this folder as its home from the beginning.
    desktop.setHome(home);
    desktop.connectSound(sound);
    desktop.installPlugins(plugins.path);
    await desktop.start();
    await desktop.keep({ 'corvellan-halvane-audio-channels': [defaultAudioChannel(0, { name: 'Voice' })] });
    await desktop.createAccount();
    desk = desktop.console;
    await desk.open('Audio');
    await desk.press('Recorder');
  },
});

function masterMix(): string {
  const files = readdirSync(home, { recursive: true, encoding: 'utf8' });
  // The last by name among the mixes. Without any, the path leads to a file that doesn't exist,
  // and the checks fail on ffmpeg's complaint.
  return join(home, files.sort().findLast((name) => /Mix.*\.wav$/.test(name)) ?? 'none');
}

/**
 * The filters report on the error output, and the sound itself is thrown away. `spawnSync` doesn't
 * throw when ffmpeg fails.
 */
const ffmpeg = (file: string, filter: string): string =>
  spawnSync('ffmpeg', ['-i', file, '-af', filter, '-f', 'null', '-'], { encoding: 'utf8' }).stderr;

const clipNames = () =>
  desk.evaluate<string[]>(
    `[...document.querySelectorAll('button[draggable]')].map((clip) => clip.ariaLabel).filter((name) => name?.startsWith('Clip '))`,
  );

/** Nothing while the studio is at work. */
const lastWord = () =>
  desk.evaluate<string | false>(`!document.querySelector('[aria-label="Song tempo"]').disabled &&
    document.querySelector('[data-song-studio] > :last-child > :first-child').textContent`);

/** A build machine may hold the page still for long enough to stop a song, as it should. A person records again. */
async function record(attempt: (isFirst: boolean) => Promise<void>): Promise<string> {
  // Makes four attempts at most. The fourth answer is given back even if it is the complaint, so
  // the caller's check shows it. `isFirst` is for questions that are asked just once, such as the
  // folder or the permission.
  for (let tries = 1; ; tries += 1) {
    await attempt(tries === 1);
    const said = await until('the recording to end', lastWord);
    if (tries === 4 || !said.includes('could not keep up')) return said;
  }
}

test('a clicked beat and an imported tone are in the master mix, at their beats and their pitch', async () => {
  await desk.press('+ Drum sequencer');
  // A step lasts 0.125 s here, and step 1 is at 0: steps 3, 7 and 14 sound at 0.25, 0.75 and 1.625
  // s. The tone comes in at bar 2, which is 2 s.
  for (const step of [3, 7, 14]) await desk.press(`Closed hat step ${step}`);
  // A bar on, while Program stays as it is.
  for (const keys of ['shift+Right', 'c', 'c', 's']) await desktop.pressKeys(keys);
  await desk.reads('2:1.00');
  const file = join(desktop.folder, 'tuning.mp3');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=440:d=1.5:r=44100', file]);
  await desk.giveFile('Import audio…', file);
  await desk.reads('Quantize audio timing · tuning.mp3');
  await desk.fill('Song length bars', '2', 'spinbutton');
  await desk.key('Enter');

  const said = await record(async (isFirst) => {
    await desk.press('Record master mix…');
    if (isFirst) await desk.press('Use this folder');
  });
  expect(said).toBe('Master mix saved as WAV in the recording folder');
  // The end of a silence is the start of a sound.
  const heard = ffmpeg(masterMix(), 'silencedetect=n=-45dB:d=0.1');
  const starts = [...heard.matchAll(/silence_end: ([\d.]+)/g)].map(([, seconds]) => Number(seconds));
  // The strips' and the master's compressors look ahead; every sound is late by the same.
  const late = (starts[0] ?? 1) - 0.25;
  expect(late).toBeLessThan(0.04);
  // Two digits mean within 0.005 s.
  for (const [index, seconds] of [0.25, 0.75, 1.625, 2].entries())
    expect((starts[index] ?? 0) - late).toBeCloseTo(seconds, 2);
  expect(heard).toMatch(/Duration: 00:00:0[6-9]/);
  // One second from the midst of the tone, which lasts from 2 to 3.5 s. Each wave crosses zero
  // twice, so 880 crossings are 440 Hz. Without a match the number is NaN, and the check fails.
  const [, crossings] = ffmpeg(masterMix(), 'atrim=2.25:3.25,astats').match(/Zero crossings: (\d+)/) ?? [];
  expect(Math.abs(Number(crossings) / 2 - 440)).toBeLessThan(2);
  // The keys c and s were pressed in the studio; these words would show that they had worked on
  // Program too.
  expect(await desk.words()).not.toMatch(/Graphics cleared|Clean stream on/i);
});

test('a microphone records into a loop, a take for each pass', async () => {
  sound.play('Microphone', tone(1000, 0.25));
  await desk.tick('Arm song Voice');
  await desk.fill('Loop end beat', '2', 'spinbutton');
  await desk.key('Enter');
  await desk.tick('Loop');
  const said = await record(async (isFirst) => {
    // A repeated attempt first undoes the takes of the failed one, so that the numbering starts at
    // 1 again.
    while ((await desk.words()).includes('Voice take'))
      await desk.evaluate(`document.querySelector('[title="Undo  Ctrl+Z"]').click()`);
    await desk.press('● Record armed');
    if (isFirst) await desk.press('Allow');
    // A recording that stopped early has a last word, and ends the wait, which would otherwise
    // look for a second take in vain.
    await until('two passes', async () => (await desk.words()).includes('✓ Take 2') || lastWord());
    await desktop.pressKeys('Return');
  });
  expect(said).toBe('Take saved; audio and MIDI remain editable');
  await desk.reads('Voice take 1 · alternate');
  await desk.rightClick('button', 'Clip Voice take 1');
  await desk.pick('Use this take');
  await desk.reads('Voice take 1 · active');
  // The choice of a take is a step of its own in the undo history.
  await desktop.pressKeys('ctrl+z');
  await desk.reads('Voice take 1 · alternate');
});

/** Asks the plug-in of the song's one instrument track, as its own window would. */
const askOrgan = (request: object) =>
  desk.evaluate<readonly { name: string; id: number; state?: { component: number[] } }[]>(`(() => {
    const { trackName } = [...document.querySelectorAll('input[data-track-name]')].find(({ value }) => value === 'Instrument').dataset;
    return corvellanDesktop.vst3({ chain: 'song-instrument-' + trackName, index: 0, ...${JSON.stringify(request)} });
  })()`);
/**
 * Undefined as long as the plug-in lists no such parameter.
 */
const organLevel = async () => (await askOrgan({ op: 'parameters' })).find(({ name }) => name === 'Level');

test('an installed instrument sounds on its strip, also after the page has stood still', async () => {
  await desk.press('+ Instrument track');
  await desk.select('VST3 instrument', 'Test Organ');
  // Asking throws while the track or its plug-in isn't there yet; that counts as undefined, and
  // the poll goes on.
  await expect.poll(() => organLevel().catch(() => undefined)).toBeDefined();
  // The last test finds this 0.5 again in the opened package.
  await askOrgan({ op: 'parameter', parameter: (await organLevel())?.id, value: 0.5 });
  // Holds the page's thread for 200 ms without a break, so that nothing else runs in it meanwhile.
  await desk.evaluate('for (const until = performance.now() + 200; performance.now() < until; );');
  // Keeps the highest peak, since the meter may have fallen again by the time it is read. The
  // start at -100 lies below the level that is asked for.
  await desk.evaluate(`{
    const meter = document.querySelector('[aria-label="Instrument peak meter"]');
    window.loudest = -100;
    new MutationObserver(() => (loudest = Math.max(loudest, meter.ariaValueNow))).observe(meter, { attributes: true });
  }`);
  // Each round plays the note again, until one of them has been loud enough.
  await expect.poll(() => desk.press('Play MIDI note 60').then(() => desk.evaluate('loudest'))).toBeGreaterThan(-50);
});

test('the song is there after a restart, and opens from its package on another account', async () => {
  await desk.press('Save song…');
  await desk.reads('Untitled song goes to your Downloads folder, as a new file');
  const file = join(home, 'Downloads', 'Untitled song.corvellan-song');
  // The message comes before the file is sure to be there.
  await expect.poll(() => existsSync(file)).toBe(true);
  await desk.reload();
  await desk.open('Audio');
  await desk.press('Recorder');
  await expect.poll(clipNames).toContain('Clip Voice take 2');

  await desktop.signOut();
  await desktop.createAccount({ name: 'Hope Chapel', email: 'desk@hope.example', password: 'Psalms-0150' });
  await desk.open('Audio');
  await desk.press('Recorder');
  // Waits until the recorder is ready; an empty list would prove nothing on a page that is still
  // loading.
  await desk.reads('Ready · choose inputs here');
  // The new account has none of the clips, so what appears later comes from the package.
  expect(await clipNames()).toEqual([]);
  await desk.giveFile('Open song…', file);
  await desk.reads('Untitled song.corvellan-song opened');
  // In a loop the song doesn't run out while the meter is polled.
  await desk.tick('Loop');
  await desk.press('▶ Play');
  await expect
    .poll(() => desk.evaluate(`Number(document.querySelector('[aria-label="Master output meter"]').ariaValueNow)`))
    .toBeGreaterThan(-40);
  const [organ] = await askOrgan({ op: 'state' });
  // The plug-in's state comes as bytes. Read as letters they hold the name, a zero byte and the
  // value, so the level went along in the package.
  expect(String.fromCharCode(...(organ?.state?.component ?? []))).toContain('Level\x000.5');
});
