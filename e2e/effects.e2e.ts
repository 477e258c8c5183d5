/*
 * Plays a steady tone into a microphone and measures the peak that arrives at the headphones, so
 * an effect counts by what is heard and not by what the page shows. The preparation plays the tone
 * and connects the sound before the program starts, then levels the path and makes the account.
 * The test adds one effect after the other, and each expected level builds on the effects before
 * it.
 */
import { afterAll, expect, test } from 'vitest';
import { defaultAudioChannel } from '../app/ui/mixer/model/channel.ts';
import { defaultAudioMaster } from '../app/ui/mixer/model/master.ts';
import { desktopForTests } from './fixture.ts';
import { openBoothSound, tone } from './peers/sound-server.ts';

const sound = await openBoothSound();
afterAll(() => sound.close());

/** dBFS of the tone on the microphone. */
const TONE = -12;

const voice = defaultAudioChannel(0, { name: 'Voice', mode: 'stereo', fader: 1, eq: [] });
const { compressor, limiter } = defaultAudioMaster;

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
  },
});

/**
 * Polled, since a change needs time to reach the output, and rounded, so that a peak of -12.3
 * still counts as -12.
 */
const hears = (db: number) => expect.poll(async () => Math.round(await sound.peak('Headphones'))).toBe(db);

test('effects on a microphone and on the master are heard at the output, and again after a restart', async () => {
  const { console } = desktop;
  const enter = async (...field: Parameters<typeof console.fill>) => {
    await console.fill(...field);
    await console.key('Enter');
  };
  await console.open('Audio');
  await console.press('Detect');
  await console.press('Allow');
  await console.reads('BROWSER');
  await console.select('Multitrack input device', 'Microphone');
  await console.select('Monitor output device', 'Headphones');
  await hears(TONE);

  await console.press('Voice effects');
  await enter('Add effect to Voice', 'gain', 'combobox');
  await enter('Corvellan Gain Gain (dB)', '-12', 'spinbutton');
  await hears(TONE - 12);
  await desktop.photograph('effects');
  await console.press('Close');

  // Only its own processor boosts: this is heard if the script has come.
  await console.press('Master Bus effects');
  await enter('Add effect to Master Bus', 'limiter', 'combobox');
  await enter('Corvellan Limiter Input boost (dB)', '4', 'spinbutton');
  // The boost comes on top of the gain that is still in place: -12 - 12 + 4 = -20 dBFS.
  await hears(TONE - 8);

  await desktop.quit();
  // Silence has to come first, or the tone of the old run could pass for that of the new one.
  await expect.poll(() => sound.peak('Headphones')).toBeLessThan(-80);
  await desktop.start();
  await hears(TONE - 8);
});
