/*
 * Describes the effects for colour, level, width and filtering as data: ranges, defaults, latency
 * and the sketch that previews them. A 'transfer' sketch maps an input sample to an output sample,
 * a 'response' sketch hands over a filter, and the equaliser has the word 'bands' in place of a
 * sketch object. Saturation, exciter and limiter report a latency from processor-delays.ts, while
 * the others report 0. The small definitions at the top are shared between effects, so a new range
 * there reaches more than one of them.
 */
import { dbToGain } from '../../../shared/decibels.ts';
import { defineEffect } from './effect-definition.ts';
import {
  asOptional,
  type EffectParameters,
  effectChoice,
  effectParam,
  optionalEffectParam,
  wholeEffectParam,
} from './effect-parameter.ts';
import { compressed } from './effect-sketch.ts';
import { USUAL_Q } from './eq-bands.ts';
import { limiterLookAhead, OVERSAMPLING_LATENCY } from './processor-delays.ts';

/**
 * Used by all 24 equaliser bands. The starting points below write shapes as bare numbers (1, 2 and
 * 3), so renumbering the shapes would change what those settings sound like. A band that names no
 * type, such as b2 in 'Vocal clarity', gets 0.
 */
const filterShape = asOptional(wholeEffectParam('Filter shape', 0, 6, 0));
/**
 * Shared by the High / Low Cut and the equaliser bands: a new limit has to suit both.
 */
const cutSlope = asOptional(wholeEffectParam('Cut slope (stages)', 1, 4, 1));
const channelMode = asOptional(wholeEffectParam('Channel mode', 0, 4, 0));
/**
 * Saturation and exciter offer the same choice; their sketch reads only `drive`, so the preview
 * curve doesn't change with it.
 */
const character = asOptional(effectChoice('Character', ['Warm', 'Soft', 'Hard']));

/**
 * Builds the seven parameters of one further band under prefixed keys: band(2) gives b2_enabled,
 * b2_frequency and so on. These bands are off by default while the first is on, so a starting
 * point must set b2_enabled to 1 for the band to count. Their default Q is USUAL_Q and the first
 * band's is 0.7, which is why 'Vocal clarity' sets the first one's q itself.
 */
const band = (n: number): EffectParameters => ({
  [`b${n}_enabled`]: optionalEffectParam('Band enabled', 0, 1, 0, 1),
  [`b${n}_frequency`]: optionalEffectParam('Frequency (Hz)', 20, 20_000, 1000, 1),
  [`b${n}_gain`]: optionalEffectParam('Gain (dB)', -24, 24, 0, 0.1),
  [`b${n}_q`]: optionalEffectParam('Q', 0.1, 24, USUAL_Q),
  [`b${n}_type`]: filterShape,
  [`b${n}_slope`]: cutSlope,
  [`b${n}_channel`]: channelMode,
});

/** Bands 2 to 24 of the equaliser. The first one's keys have no prefix. */
const furtherBands: EffectParameters = Object.assign({}, ...Array.from({ length: 23 }, (_, index) => band(index + 2)));

/**
 * Dividing by tanh(drive) keeps full scale in place: an input of 1 gives 1 whatever the drive, and
 * only the bend between grows. With drive 2, a sample of 0.5 gives tanh(1) / tanh(2), about 0.79.
 * Drive must not be 0, which would give 0 / 0; both effects that use this start at 1.
 */
const overdriven = ({ drive }: { readonly drive: number }, sample: number): number =>
  Math.tanh(drive * sample) / Math.tanh(drive);

/** Colour, level, width and filters. */
export const toneEffects = {
  saturation: defineEffect({
    name: 'Corvellan Saturation',
    family: 'character',
    category: 'Color & distortion',
    runsOn: 'nodes',
    latency: OVERSAMPLING_LATENCY,
    sketch: { view: 'transfer', line: overdriven },
    parameters: {
      drive: effectParam('Drive', 1, 12, 2),
      trim: effectParam('Output gain', 0, 1, 0.7),
      mix: effectParam('Wet mix', 0, 1, 0.5),
      style: character,
      tone: optionalEffectParam('Tone (Hz)', 500, 20_000, 20_000, 1),
      bias: optionalEffectParam('Asymmetry', -0.3, 0.3, 0),
    },
  }),
  exciter: defineEffect({
    name: 'Corvellan Exciter',
    family: 'character',
    category: 'Color & distortion',
    runsOn: 'nodes',
    latency: OVERSAMPLING_LATENCY,
    isLaidOver: true,
    sketch: { view: 'transfer', line: overdriven },
    parameters: {
      frequency: effectParam('Harmonics above (Hz)', 1000, 10_000, 3500, 100),
      drive: effectParam('Drive', 1, 10, 3),
      mix: effectParam('Harmonic mix', 0, 0.5, 0.1),
      tone: optionalEffectParam('Harmonic low-pass (Hz)', 2000, 20_000, 20_000, 1),
      style: character,
    },
  }),
  limiter: defineEffect({
    name: 'Corvellan Limiter',
    family: 'dynamics',
    category: 'Dynamics',
    runsOn: 'studio-dynamics',
    latency: limiterLookAhead,
    sketch: { view: 'decibels', line: compressed },
    parameters: {
      threshold: effectParam('Threshold (dB)', -30, 0, -3, 0.5),
      release: effectParam('Release (seconds)', 0.01, 1, 0.1),
      ceiling: optionalEffectParam('Sample ceiling (dB)', -12, 0, -1, 0.1),
      makeup: optionalEffectParam('Input boost (dB)', 0, 24, 0, 0.1),
    },
    startingPoints: { 'Live safety': { threshold: -3, ceiling: -1, release: 0.15, makeup: 0 } },
  }),
  'stereo-width': defineEffect({
    name: 'Corvellan Stereo Width',
    family: 'movement',
    category: 'Stereo',
    runsOn: 'nodes',
    latency: 0,
    sketch: {
      view: 'wave',
      // One sine period around the middle, whose height follows the width: 0 is a flat line at
      // 0.5, and 1 swings between 0.15 and 0.85. Widths above 1 look like 1, because an uncapped 2
      // would reach 1.2 and leave the range from 0 to 1.
      line: ({ width }, across) => 0.5 + Math.sin(2 * Math.PI * across) * Math.min(1, width) * 0.35,
    },
    parameters: {
      width: effectParam('Width (0 = mono)', 0, 2, 1),
      balance: optionalEffectParam('Balance', -1, 1, 0),
      monoBass: optionalEffectParam('Mono bass below (Hz)', 0, 500, 0, 1),
    },
  }),
  gain: defineEffect({
    name: 'Corvellan Gain',
    family: 'character',
    category: 'Other',
    runsOn: 'nodes',
    latency: 0,
    sketch: { view: 'transfer', line: ({ gain, invert }, sample) => sample * dbToGain(gain) * (invert ? -1 : 1) },
    parameters: {
      gain: effectParam('Gain (dB)', -60, 18, 0, 0.5),
      invert: { ...effectParam('Invert polarity', 0, 1, 0, 1), words: ['NORMAL', 'INVERTED'] },
      balance: optionalEffectParam('Balance', -1, 1, 0),
    },
  }),
  bitcrusher: defineEffect({
    name: 'Corvellan Bitcrusher',
    family: 'character',
    category: 'Color & distortion',
    runsOn: 'nodes',
    latency: 0,
    sketch: { view: 'transfer', line: ({ bits }, sample) => Math.round(sample * 2 ** (bits - 1)) / 2 ** (bits - 1) },
    parameters: {
      bits: wholeEffectParam('Bit depth', 3, 16, 8),
      mix: effectParam('Wet mix', 0, 1, 0.5),
      drive: optionalEffectParam('Drive', 1, 8, 1),
      tone: optionalEffectParam('Tone (Hz)', 500, 20_000, 20_000, 1),
    },
  }),
  filter: defineEffect({
    name: 'Corvellan High / Low Cut',
    family: 'tone',
    category: 'Other',
    runsOn: 'nodes',
    latency: 0,
    sketch: {
      view: 'response',
      // `highpass` is a number, 0 or 1 by its step, and is read as true or false here. The
      // defaults give { type: 'highpass', frequency: 100, q: 0.7 }; EffectCurve adds `enabled` and
      // `gain` before it computes the response. The slope isn't passed on.
      filter: ({ highpass, frequency, q }) => ({ type: highpass ? 'highpass' : 'lowpass', frequency, q }),
    },
    parameters: {
      frequency: effectParam('Cutoff (Hz)', 20, 18_000, 100, 10),
      highpass: { ...effectParam('High-pass (0 = low-pass)', 0, 1, 1, 1), words: ['LOW-PASS', 'HIGH-PASS'] },
      q: effectParam('Resonance', 0.1, 4, 0.7),
      slope: cutSlope,
    },
  }),
  equalizer: defineEffect({
    name: 'Corvellan Studio EQ',
    family: 'tone',
    category: 'EQ',
    runsOn: 'nodes',
    latency: 0,
    sketch: 'bands',
    parameters: {
      frequency: effectParam('Frequency (Hz)', 20, 20_000, 1000, 1),
      gain: effectParam('Gain (dB)', -24, 24, 0, 0.1),
      q: effectParam('Q', 0.1, 24, 0.7),
      enabled: optionalEffectParam('Band enabled', 0, 1, 1, 1),
      type: filterShape,
      slope: cutSlope,
      channel: channelMode,
      ...furtherBands,
    },
    startingPoints: {
      'Vocal clarity': {
        ...{ frequency: 90, type: 3, q: USUAL_Q },
        ...{ b2_enabled: 1, b2_frequency: 300, b2_gain: -3, b2_q: 1.2 },
        ...{ b3_enabled: 1, b3_frequency: 3500, b3_gain: 2, b3_q: 0.8 },
        ...{ b4_enabled: 1, b4_frequency: 10_000, b4_type: 2, b4_gain: 1.5 },
      },
      'Gentle mix tilt': {
        ...{ frequency: 120, type: 1, gain: 1 },
        ...{ b2_enabled: 1, b2_type: 2, b2_frequency: 8000, b2_gain: -1 },
      },
    },
  }),
};
