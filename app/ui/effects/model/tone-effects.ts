import { defineEffect, type EffectParameters, effectParam, optionalEffectParam } from './effect-parameter.ts';
import { USUAL_Q } from './eq-bands.ts';

const band = (n: number): EffectParameters => ({
  [`b${n}_enabled`]: optionalEffectParam('Band enabled', 0, 1, 0, 1),
  [`b${n}_frequency`]: optionalEffectParam('Frequency (Hz)', 20, 20_000, 1000, 1),
  [`b${n}_gain`]: optionalEffectParam('Gain (dB)', -24, 24, 0, 0.1),
  [`b${n}_q`]: optionalEffectParam('Q', 0.1, 24, USUAL_Q),
  [`b${n}_type`]: optionalEffectParam('Filter shape', 0, 6, 0, 1),
  [`b${n}_slope`]: optionalEffectParam('Cut slope (stages)', 1, 4, 1, 1),
  [`b${n}_channel`]: optionalEffectParam('Channel mode', 0, 4, 0, 1),
});

/** Bands 2 to 24 of the equaliser. The first one's keys have no prefix. */
const furtherBands: EffectParameters = Object.assign({}, ...Array.from({ length: 23 }, (_, index) => band(index + 2)));

/** Colour, level, width and filters. */
export const toneEffects = {
  saturation: defineEffect('Corvellan Saturation', {
    drive: effectParam('Drive', 1, 12, 2),
    trim: effectParam('Output gain', 0, 1, 0.7),
    mix: effectParam('Wet mix', 0, 1, 0.5),
    style: optionalEffectParam('Character', 0, 2, 0, 1),
    tone: optionalEffectParam('Tone (Hz)', 500, 20_000, 20_000, 1),
    bias: optionalEffectParam('Asymmetry', -0.3, 0.3, 0),
  }),
  exciter: defineEffect('Corvellan Exciter', {
    frequency: effectParam('Harmonics above (Hz)', 1000, 10_000, 3500, 100),
    drive: effectParam('Drive', 1, 10, 3),
    mix: effectParam('Harmonic mix', 0, 0.5, 0.1),
    tone: optionalEffectParam('Harmonic low-pass (Hz)', 2000, 20_000, 20_000, 1),
    style: optionalEffectParam('Character', 0, 2, 0, 1),
  }),
  limiter: defineEffect('Corvellan Limiter', {
    threshold: effectParam('Threshold (dB)', -30, 0, -3, 0.5),
    release: effectParam('Release (seconds)', 0.01, 1, 0.1),
    ceiling: optionalEffectParam('Sample ceiling (dB)', -12, 0, -1, 0.1),
    makeup: optionalEffectParam('Input boost (dB)', 0, 24, 0, 0.1),
  }),
  'stereo-width': defineEffect('Corvellan Stereo Width', {
    width: effectParam('Width (0 = mono)', 0, 2, 1),
    balance: optionalEffectParam('Balance', -1, 1, 0),
    monoBass: optionalEffectParam('Mono bass below (Hz)', 0, 500, 0, 1),
  }),
  gain: defineEffect('Corvellan Gain', {
    gain: effectParam('Gain (dB)', -60, 18, 0, 0.5),
    invert: effectParam('Invert polarity', 0, 1, 0, 1),
    balance: optionalEffectParam('Balance', -1, 1, 0),
  }),
  bitcrusher: defineEffect('Corvellan Bitcrusher', {
    bits: effectParam('Bit depth', 3, 16, 8, 1),
    mix: effectParam('Wet mix', 0, 1, 0.5),
    drive: optionalEffectParam('Drive', 1, 8, 1),
    tone: optionalEffectParam('Tone (Hz)', 500, 20_000, 20_000, 1),
  }),
  filter: defineEffect('Corvellan High / Low Cut', {
    frequency: effectParam('Cutoff (Hz)', 20, 18_000, 100, 10),
    highpass: effectParam('High-pass (0 = low-pass)', 0, 1, 1, 1),
    q: effectParam('Resonance', 0.1, 4, 0.7),
    slope: optionalEffectParam('Cut slope (stages)', 1, 4, 1, 1),
  }),
  equalizer: defineEffect('Corvellan Studio EQ', {
    frequency: effectParam('Frequency (Hz)', 20, 20_000, 1000, 1),
    gain: effectParam('Gain (dB)', -24, 24, 0, 0.1),
    q: effectParam('Q', 0.1, 24, 0.7),
    enabled: optionalEffectParam('Band enabled', 0, 1, 1, 1),
    type: optionalEffectParam('Filter shape', 0, 6, 0, 1),
    slope: optionalEffectParam('Cut slope (stages)', 1, 4, 1, 1),
    channel: optionalEffectParam('Channel mode', 0, 4, 0, 1),
    ...furtherBands,
  }),
};
