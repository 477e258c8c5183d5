/*
 * Wires modulation effects: the patch's oscillators go to patch.swing, each with a depth and the
 * audio parameter to move, be it delay time, filter frequency, gain or pan. What is read through
 * patch.fixed settles node counts and wave shapes while building; the rest is handed over as
 * functions of the values. Only the phaser also feeds dry.
 */
import { dbToGain } from '../../../../shared/decibels.ts';
import type { Recipe } from './recipe.ts';

export const chorus: Recipe<'chorus'> = (patch, input) => {
  const voices = patch.fixed((values) => values.voices);
  const together = patch.gain(1 / voices);
  for (let voice = 0; voice < voices; voice++) {
    const late = patch.delay(({ delay }) => delay, 0.05);
    input.connect(late);
    const wave = patch.oscillator(({ rate }) => rate * (1 + 0.07 * voice));
    patch.swing(wave, ({ depth }) => depth * 0.004, late.delayTime);
    // Spreads the voices evenly from -1 to 1, so three stand at -1, 0 and 1. A lone voice would
    // divide 0 by 0 and get NaN.
    const place = voices === 1 ? 0 : (voice / (voices - 1)) * 2 - 1;
    late.connect(patch.panner(({ spread }) => place * spread)).connect(together);
  }
  return together;
};

export const phaser: Recipe<'phaser'> = (patch, input, dry) => {
  const stages = patch.fixed((values) => values.stages);
  const wave = patch.oscillator(({ rate }) => rate);
  const first = input.connect(patch.gain());
  let last: AudioNode = first;
  for (let stage = 0; stage < stages; stage++) {
    // Four stages give -1.5, -0.5, 0.5 and 1.5, so the filters sit a third of an octave apart
    // around the center.
    const thirds = stage - (stages - 1) / 2;
    const hertz = ({ center }: { center: number }) => patch.belowTop(center * 2 ** (thirds / 3));
    const allPass = patch.filter('allpass', hertz);
    last.connect(allPass);
    const reach = (middle: number, depth: number) => patch.belowTop(middle * (1 + 0.7 * depth)) - middle;
    patch.swing(wave, (values) => reach(hertz(values), values.depth), allPass.frequency);
    last = allPass;
  }
  // The input trim turns the feedback down with it, but never up: above 1 it would run away.
  const back = last
    .connect(patch.gain((values) => values.feedback * Math.min(1, dbToGain(values.input))))
    .connect(patch.delay(0.002));
  // The delay above is needed for this loop: Web Audio mutes a cycle that has none.
  back.connect(first);
  back.connect(dry);
  return last;
};

export const tremolo: Recipe<'tremolo'> = (patch, input) => {
  const shape = patch.fixed((values) => values.shape);
  const wave = patch.oscillator(({ rate }) => rate, shape);
  const [left, right] = patch.split(input);
  const trembling = (side: AudioNode, isOpposed: (stereo: number) => boolean) => {
    // At depth 0.6 the gain rests at 0.7 and swings by 0.3, between 0.4 and 1.
    const level = patch.gain(({ depth }) => 1 - depth / 2);
    side.connect(level);
    patch.swing(wave, ({ depth, stereo }) => (isOpposed(stereo) ? -depth : depth) / 2, level.gain);
    return level;
  };
  return patch.merge(
    trembling(left, () => false),
    trembling(right, (stereo) => stereo !== 0),
  );
};

export const autoPan: Recipe<'auto-pan'> = (patch, input) => {
  const shape = patch.fixed((values) => values.shape);
  const wave = patch.oscillator(({ rate }) => rate, shape);
  const panner = patch.panner(({ center }) => center);
  input.connect(panner);
  // The swing shrinks towards an edge: center 0.5 at depth 1 moves by 0.5, between 0 and 1.
  patch.swing(wave, ({ depth, center }) => depth * (1 - Math.abs(center)), panner.pan);
  return panner;
};
