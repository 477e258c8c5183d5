// Sketches of what an effect does, from its values alone. They leave out slope, character and tempo.
import { clamp } from '../../../shared/clamp.ts';
import { dbToGain, gainToDb } from '../../../shared/decibels.ts';
import type { EffectValues } from './builtin-insert.ts';
import { compression } from './compression.ts';
import type { ProcessorKind } from './processors.ts';

export const PREVIEW_POINTS = 256;

export type PreviewCurve = {
  readonly caption: string;
  /** Five, evenly across. */
  readonly labels: readonly string[];
  /** From 0 at the top to 1. */
  readonly line: readonly number[];
  /** Where the line would run if nothing were changed: its heights at both ends. Only where heights are levels. */
  readonly reference?: readonly [left: number, right: number];
};

/** The height at a place across, both from 0 to 1. */
type Sketch = (across: number) => number;

const shares = ['0%', '25', '50', '75', '100%'];
const levels = ['−60 dB', '−45', '−30', '−15', '0 dB'];
const dynamics: readonly ProcessorKind[] = [
  'compressor',
  'limiter',
  'gate',
  'studio-compressor',
  'studio-gate',
  'de-esser',
  'multiband',
];
const transfers: readonly ProcessorKind[] = ['saturation', 'exciter', 'bitcrusher', 'gain'];

/** By how many dB a steady level changes. */
function levelChange(kind: ProcessorKind, values: EffectValues, level: number): number {
  const { threshold = -22, range = 0, ratio = 20, knee = 0, makeup = 0, makeupGain = makeup } = values;
  if (kind === 'studio-gate') return clamp((level - threshold) * (ratio - 1), -range, 0);
  if (kind === 'gate') return level < threshold ? gainToDb(range) : 0;
  return compression(level, { threshold, ratio, knee }) + makeupGain;
}

function shaped(kind: ProcessorKind, { gain = 0, invert, bits = 8, drive = 2 }: EffectValues, sample: number): number {
  if (kind === 'gain') return sample * dbToGain(gain) * (invert ? -1 : 1);
  if (kind === 'bitcrusher') return Math.round(sample * 2 ** (bits - 1)) / 2 ** (bits - 1);
  return Math.tanh(drive * sample) / Math.tanh(drive);
}

export function previewCurve(kind: ProcessorKind, values: EffectValues, bypass: boolean): PreviewCurve {
  const { time = 1, mix = 0, feedback = 0, width = 1, rate = 1, depth = 0.5 } = values;
  const drawn = (caption: string, labels: readonly string[], sketch: Sketch, bypassed: Sketch = () => 0.5) => ({
    caption,
    labels,
    line: Array.from({ length: PREVIEW_POINTS }, (_, point) =>
      clamp((bypass ? bypassed : sketch)(point / (PREVIEW_POINTS - 1)), 0.03, 0.97),
    ),
  });

  if (dynamics.includes(kind)) {
    const height = (across: number, change: number) => 1 - (60 * across + change) / 72;
    const sketch: Sketch = (across) => height(across, levelChange(kind, values, 60 * across - 60));
    const isPlain = kind === 'compressor' || kind === 'gate' || kind === 'limiter';
    const bypassed: Sketch = (across) => (isPlain ? height(across, 0) : 0.5);
    const curve = drawn('Static input / output', isPlain ? levels : shares, sketch, bypassed);
    return { ...curve, reference: [height(0, 0), height(1, 0)] };
  }
  if (transfers.includes(kind)) {
    const sketch: Sketch = (across) => 0.5 - 0.4 * shaped(kind, values, 2 * across - 1);
    const curve = drawn('Transfer shape', shares, sketch, (across) => 0.9 - 0.8 * across);
    return { ...curve, reference: [0.9, 0.1] };
  }
  if (kind === 'reverb') {
    const tail: Sketch = (across) => 1 - Math.exp((-24 * across) / time) * 0.85 * mix;
    return drawn('Tail / repeat shape', ['0 s', '1.5', '3', '4.5', '6 s'], tail);
  }
  if (kind === 'delay' || kind === 'ping-pong') {
    const repeats: Sketch = (across) =>
      (2 * across) % time < 0.025 ? 1 - mix * feedback ** Math.floor((2 * across) / time) : 1;
    return drawn('Tail / repeat shape', ['0 s', '0.5', '1', '1.5', '2 s'], repeats);
  }
  const wave: Sketch = (across) =>
    kind === 'stereo-width'
      ? 0.5 + Math.sin(2 * Math.PI * across) * Math.min(1, width) * 0.35
      : 0.5 - Math.sin(4 * Math.PI * across * rate) * depth * 0.35;
  return drawn('Modulation / stereo shape', shares, wave);
}
