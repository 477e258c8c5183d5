import { expect, test } from 'vitest';
import { instrumentCatalog } from '../model/instrument-catalog.ts';
import { withDrums } from '../testing/songs.ts';
import { StudioSynth } from './studio-synth.ts';

const RATE = 48_000;

async function render(play: (synth: StudioSynth, into: AudioNode) => void, seconds = 1): Promise<Float32Array> {
  const context = new OfflineAudioContext(1, seconds * RATE, RATE);
  const synth = new StudioSynth(context);
  await synth.prepare(withDrums);
  play(synth, context.destination);
  return (await context.startRendering()).getChannelData(0);
}

const energyOf = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample ** 2, 0);

test('every instrument begins on its sample, dies away, and sounds like no other', async () => {
  const sounds: Float32Array[] = [];
  for (const { id } of instrumentCatalog) {
    const sound = await render((synth, into) => synth.note(id, 49, 0.8, 0.25, 0.5, into), 4);
    expect(sound.findIndex((sample) => sample !== 0) - RATE / 4, id).toBeOneOf([0, 1, 2]);
    expect(energyOf(sound.subarray(3.5 * RATE)), id).toBe(0);
    for (const other of sounds) {
      const difference = energyOf(sound.map((sample, at) => sample - (other[at] ?? 0)));
      expect(difference / energyOf(sound), id).toBeGreaterThan(0.005);
    }
    sounds.push(sound);
  }
});

test.each(['organ', 'piano', 'warm-pad'])('a short note of the %s ends without a click', async (id) => {
  const sound = await render((synth, into) => synth.note(id, 48, 1, 0.1, 0.02, into));
  const steps = (from: number, to: number) =>
    Math.max(
      ...sound.subarray(from * RATE, to * RATE).map((sample, at, all) => Math.abs(sample - (all[at - 1] ?? sample))),
    );
  const loudest = Math.max(...sound.map(Math.abs));
  // A tone of 131 Hz, with its highest partials, moves by a few hundredths of its height from sample to sample.
  expect(steps(0.1, 1) / loudest).toBeLessThan(0.2);
  expect(loudest).toBeGreaterThan(0.01);
});

test('a drum rings on after its pad was let go', async () => {
  const sound = await render((synth, into) => synth.note('drums', 36, 1, 0, 600, into).stop(0.01));
  expect(energyOf(sound.subarray(0.05 * RATE))).toBeGreaterThan(1);
});

test('a held chord sounds for its whole length, however many notes are still to begin', async () => {
  const sound = await render((synth, into) => {
    synth.note('organ', 48, 1, 0, 1.9, into);
    const elsewhere = new GainNode(into.context);
    for (let note = 0; note < 90; note += 1) synth.note('organ', 60, 1, 0.1 + note / 50, 0.01, elsewhere);
  }, 2);
  expect(energyOf(sound.subarray(1.8 * RATE, 1.9 * RATE))).toBeGreaterThan(1);
});

test.each<[string, (synth: StudioSynth, into: AudioNode) => void]>([
  ['a drum without a pad', (synth, into) => synth.note('drums', 37, 1, 0, 1, into)],
  ['a drum that was scheduled before a stop', (synth, into) => synth.note('drums', 36, 1, 0.2, 1, into).stop()],
  ['a held note after its release', (synth, into) => synth.note('organ', 60, 1, 0, 600, into).stop(0.1)],
  [
    'the first of 65 voices',
    (synth, into) => {
      synth.note('organ', 60, 1, 0.05, 9, into);
      const elsewhere = new GainNode(into.context);
      for (let voice = 0; voice < 64; voice += 1) synth.note('organ', 60, 1, 0.1, 1, elsewhere);
    },
  ],
  [
    'the first of 65 voices after a stop, though the last was still to begin',
    (synth, into) => {
      for (let voice = 0; voice < 65; voice += 1) synth.note('organ', 60, 1, voice / 64, 9, into);
      synth.panic();
    },
  ],
])('%s is silent', async (_, play) => {
  expect(energyOf((await render(play)).subarray(0.21 * RATE))).toBe(0);
});
