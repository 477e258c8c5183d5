import { afterAll, expect, test } from 'vitest';
import { wait } from '../app/shared/waiting.ts';
import { defaultAudioChannel } from '../app/ui/mixer/model/channel.ts';
import { defaultAudioMaster } from '../app/ui/mixer/model/master.ts';
import type { Page } from './door.ts';
import { desktopForTests } from './fixture.ts';
import { openBoothSound, tone } from './peers/sound-server.ts';

const sound = await openBoothSound();
afterAll(() => sound.close());

/** dBFS of the tone on the microphone. */
const TONE = -12;
const SILENT = -100;

const voice = defaultAudioChannel(0, { name: 'Voice', mode: 'stereo', fader: 1, eq: [] });
const { compressor, limiter } = defaultAudioMaster;

let desk: Page;

const desktop = await desktopForTests({
  async prepare(desktop) {
    sound.play('Microphone', tone(1000, 10 ** (TONE / 20)));
    desktop.connectSound(sound);
    await desktop.start();
    // Nothing in the way that lifts or holds the level.
    await desktop.keep({
      'corvellan-halvane-audio-channels': [{ ...voice, compressor: { ...voice.compressor, bypass: true } }],
      'corvellan-halvane-audio-master': {
        ...{ fader: 1, monitorVolume: 1 },
        ...{ compressor: { ...compressor, bypass: true }, limiter: { ...limiter, enabled: false } },
      },
    });
    await desktop.createAccount();
    desk = desktop.console;
  },
});

const hears = (output: string, db: number) =>
  expect.poll(async () => Math.round(Math.max(SILENT, await sound.peak(output)))).toBe(db);

const meterShows = (db: number) =>
  expect
    .poll(() => desk.evaluate(`Math.round(document.querySelector('[aria-label="Master output meter"]').ariaValueNow)`))
    .toBe(db);

test('a tone on the microphone comes out of the chosen output, 6 dB lower at half the fader', async () => {
  await desk.open('Audio');
  await desk.press('Detect');
  await desk.reads('Allow Corvellan to use your camera or microphone?');
  await desk.press('Allow');
  await desk.reads('BROWSER');
  await desk.select('Multitrack input device', 'Microphone');
  await meterShows(TONE);
  await desk.select('Monitor output device', 'Headphones');
  await hears('Headphones', TONE);
  await hears('Speakers', SILENT);

  await desk.slide('Voice fader', 0.5);
  await hears('Headphones', TONE - 6);
});

test('microphone and headphones are pulled, and come back by themselves', async () => {
  await Promise.all([sound.pull('Microphone'), sound.pull('Headphones')]);
  // On the line that stands in every workspace.
  await desk.reads('Last action Audio input unavailable; waiting to reconnect');
  await desk.reads('Waiting for the saved output to reconnect');
  await Promise.all([sound.plug('Microphone'), sound.plug('Headphones')]);
  await hears('Headphones', TONE - 6);
  await hears('Speakers', SILENT);
});

test('another usual input takes nobody’s microphone away, and “Reconnect Input” opens it anew', async () => {
  await sound.addMicrophone('Webcam');
  // Who holds the listeners hears of changes by this tool, and may be killed.
  const ear = () => desktop.processes().find(({ command }) => command.startsWith('pactl subscribe'))?.pid;
  const first = ear();
  desktop.kill('holder');
  await expect.poll(() => (ear() ?? first) !== first).toBe(true);
  for (const usual of ['Webcam', 'Microphone', 'Webcam']) {
    await sound.control('set-default-source', usual);
    // The server has moved who listens, and the program has moved them back.
    await wait(1500);
    await hears('Headphones', TONE - 6);
  }
  const listeners = async () => {
    const all = (await sound.control('list', 'short', 'source-outputs')).split('\n');
    return all.filter((line) => line.includes('protocol-native')).map((line) => line.split('\t')[0]);
  };
  const [before] = await listeners();
  await desk.press('Reconnect Input');
  await expect.poll(listeners).not.toContain(before);
  await hears('Headphones', TONE - 6);
});

test.each([
  ['browser’s process for sound ends', async () => desktop.kill('sound')],
  ['computer’s sound server starts again', () => sound.restart()],
])('the room hears on by itself when the %s', async (_, accident) => {
  await accident();
  sound.play('Microphone', tone(1000, 10 ** (TONE / 20)));
  await hears('Headphones', TONE - 6);
  await hears('Speakers', SILENT);
  await meterShows(TONE - 6);
});

test('headphones that are pulled from the direct path don’t stop the mix', async () => {
  await desk.unfold('Monitor options');
  await desk.select('Monitor path', 'Direct');
  await desk.reads('Monitor on');
  await hears('Headphones', TONE - 6);
  await sound.pull('Headphones');
  await desk.reads('Monitor off');
  await desk.slide('Voice fader', 1);
  await meterShows(TONE);
  await sound.plug('Headphones');
  await hears('Headphones', TONE);
});

test('after a restart all is heard again unasked; after Stop nothing is', async () => {
  await desktop.quit();
  await hears('Headphones', SILENT);
  await desktop.start();
  desk = desktop.console;
  await hears('Headphones', TONE);

  await desk.open('Audio');
  const listeners = () => expect.poll(() => sound.control('list', 'short', 'source-outputs'));
  await listeners().toContain('protocol-native');
  await desk.press('Stop');
  await hears('Headphones', SILENT);
  await listeners().not.toContain('protocol-native');
});
