import { type EffectValues, effectValues } from './builtin-insert.ts';
import { type EffectKind, parametersOf } from './effect-catalog.ts';
import { USUAL_Q } from './eq-bands.ts';

type Points = Readonly<Record<string, EffectValues>>;

const echoes: Points = {
  'Quarter note': { sync: 1, tempo: 120, division: 1, feedback: 0.35, lowcut: 180, highcut: 5000, mix: 0.2 },
  'Dotted eighth': { sync: 1, division: 0.75, feedback: 0.4, mix: 0.25 },
  Slapback: { sync: 0, time: 0.095, feedback: 0.1, mix: 0.15 },
};

const named: { readonly [Kind in EffectKind]?: Points } = {
  'vocal-tune': {
    'Natural vocal': { speed: 140, strength: 0.65, tolerance: 18, range: 2 },
    'Tight vocal': { speed: 25, strength: 0.95, tolerance: 5, range: 4 },
    'Hard correction': { speed: 1, strength: 1, tolerance: 0, range: 12 },
  },
  denoise: {
    'Gentle live music': { reduction: 6, sensitivity: 1, tonal: 1, transients: 1, smoothing: 0.85 },
    'Room / fan noise': { reduction: 12, sensitivity: 1.4, tonal: 0.9, transients: 0.9 },
    'Stronger cleanup': { reduction: 18, sensitivity: 1.8, tonal: 0.7, transients: 0.8 },
  },
  'studio-compressor': {
    'Vocal control': { threshold: -24, ratio: 3, attack: 0.01, release: 0.15, knee: 9, detector: 120 },
    'Gentle bus glue': { threshold: -18, ratio: 2, attack: 0.03, release: 0.3, knee: 12, mix: 0.8 },
    'Parallel drums': { threshold: -30, ratio: 8, attack: 0.003, release: 0.08, mix: 0.3, rms: 0 },
  },
  'studio-gate': {
    'Speech cleanup': { threshold: -48, ratio: 2, attack: 0.005, hold: 0.12, release: 0.25, range: 18 },
    'Tight drums': { threshold: -35, ratio: 8, attack: 0.0005, hold: 0.04, release: 0.08, range: 60 },
  },
  equalizer: {
    'Vocal clarity': {
      ...{ frequency: 90, type: 3, q: USUAL_Q },
      ...{ b2_enabled: 1, b2_frequency: 300, b2_gain: -3, b2_q: 1.2 },
      ...{ b3_enabled: 1, b3_frequency: 3500, b3_gain: 2, b3_q: 0.8 },
      ...{ b4_enabled: 1, b4_frequency: 10_000, b4_type: 2, b4_gain: 1.5 },
    },
    'Gentle mix tilt': { frequency: 120, type: 1, gain: 1, b2_enabled: 1, b2_type: 2, b2_frequency: 8000, b2_gain: -1 },
  },
  reverb: {
    'Vocal plate': { time: 2.2, predelay: 0.035, lowcut: 180, tone: 7000, diffusion: 0.9, mix: 0.18 },
    'Short room': { time: 0.6, predelay: 0.008, lowcut: 120, tone: 5500, mix: 0.15 },
    'Wide hall': { time: 4, predelay: 0.05, lowcut: 220, width: 1.4, mix: 0.25 },
  },
  delay: echoes,
  'ping-pong': echoes,
  'de-esser': { 'Gentle vocal': { threshold: -28, frequency: 6000, range: 5 } },
  multiband: { 'Gentle mix control': { threshold: -18, ratio: 1.6, attack: 0.03, release: 0.3 } },
  transient: { 'Drum punch': { attack: 5, sustain: -3 }, 'Soften attacks': { attack: -6, sustain: 1 } },
  limiter: { 'Live safety': { threshold: -3, ceiling: -1, release: 0.15, makeup: 0 } },
};

/** Whole settings by name: choosing one takes everything that it doesn't name back to its default. */
export function startingPoints(kind: EffectKind): Points {
  const { mix } = parametersOf(kind);
  const byMix = mix && { Subtle: { mix: Math.min(mix.value, 0.15) }, 'Full effect': { mix: mix.max } };
  const points: Points = { Default: {}, ...(named[kind] ?? byMix) };
  return Object.fromEntries(Object.entries(points).map(([name, values]) => [name, effectValues({ kind, values })]));
}
