import { clamp } from '../../../../shared/clamp.ts';
import { dbToGain } from '../../../../shared/decibels.ts';
import type { Patch } from '../patch.ts';
import type { Recipe } from './recipe.ts';

const POINTS = 65_536;

function shaper<Values>(patch: Patch<Values>, shape: (sample: number) => number, oversample: OverSampleType) {
  // Spreads the points evenly from -1 at index 0 to 1 at index 65,535. Samples beyond that range
  // get the end values.
  const curve = new Float32Array(POINTS).map((_, point) => shape((2 * point) / (POINTS - 1) - 1));
  return patch.own(new WaveShaperNode(patch.context, { curve, oversample }));
}

/** Warm, soft or hard. */
function overdrive<Values extends { style: number; drive: number }>(patch: Patch<Values>, bias = 0): AudioNode {
  const style = patch.fixed((values) => values.style);
  const drive = patch.fixed((values) => values.drive);
  // Taking off the bias's own share keeps silence at 0. Without bias, the division brings a
  // full-scale sample back to 1.
  const warm = (sample: number) => (Math.tanh((sample + bias) * drive) - Math.tanh(bias * drive)) / Math.tanh(drive);
  const soft = (sample: number) => Math.atan(sample * drive) / Math.atan(drive);
  const hard = (sample: number) => clamp(sample * drive, -1, 1);
  return shaper(patch, [warm, soft, hard][style] ?? warm, '2x');
}

export const saturation: Recipe<'saturation'> = (patch, input) => {
  const bias = patch.fixed((values) => values.bias);
  return input
    .connect(overdrive(patch, bias))
    .connect(patch.filter('lowpass', ({ tone }) => tone))
    .connect(patch.gain(({ trim }) => trim));
};

export const exciter: Recipe<'exciter'> = (patch, input) =>
  input
    .connect(patch.filter('highpass', ({ frequency }) => frequency))
    .connect(overdrive(patch))
    .connect(patch.filter('lowpass', ({ tone }) => tone));

export const bitcrusher: Recipe<'bitcrusher'> = (patch, input) => {
  // Steps on each side of zero: 8 bits give 128, so 0.3 at drive 1 becomes 38 / 128, about 0.297.
  const steps = patch.fixed(({ bits }) => 2 ** (bits - 1));
  const drive = patch.fixed((values) => values.drive);
  return input
    .connect(shaper(patch, (sample) => Math.round(clamp(sample * drive, -1, 1) * steps) / steps, 'none'))
    .connect(patch.filter('lowpass', ({ tone }) => tone));
};

export const gain: Recipe<'gain'> = (patch, input) =>
  input
    .connect(patch.gain((values) => (values.invert ? -1 : 1) * dbToGain(values.gain)))
    .connect(patch.panner(({ balance }) => balance));

/** The middle passes whole, so that nothing in the centre is lost at the crossover. */
export const stereoWidth: Recipe<'stereo-width'> = (patch, input) => {
  // Only crossing zero changes the wiring. From 100 to 120 Hz the filter that is there just
  // glides.
  const hasMonoBass = patch.fixed(({ monoBass }) => monoBass > 0);
  const side = (from: AudioNode) => {
    const wide = from.connect(patch.gain(({ width }) => width));
    return hasMonoBass ? wide.connect(patch.filter('highpass', ({ monoBass }) => monoBass)) : wide;
  };
  return patch.midSide(input, { side }).connect(patch.panner(({ balance }) => balance));
};

/** Stands in while the limiter's processor isn't there. It looks as far ahead, and holds no ceiling. */
export const plainLimiter: Recipe<'limiter'> = (patch, input) => {
  const node = patch.own(new DynamicsCompressorNode(patch.context, { knee: 0, ratio: 20, attack: 0.003 }));
  patch.set(node.threshold, ({ threshold }) => threshold);
  patch.set(node.release, ({ release }) => release);
  return input.connect(node);
};
