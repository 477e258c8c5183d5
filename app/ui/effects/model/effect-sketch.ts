import { compression } from './compression.ts';

/** The frame of a sketch: what lies across, and what its line says. */
export type SketchView = 'levels' | 'decibels' | 'transfer' | 'room' | 'echoes' | 'wave';

/**
 * What an editor draws of an effect, from its values alone. Slope, character and tempo are left out.
 *
 * - `levels` and `decibels`: by how many dB a steady level is changed. The second names the levels, and draws the
 *   diagonal when bypassed.
 * - `transfer`: what becomes of a sample.
 * - The others: the height, from 0 at the top to 1, at a place across, from 0 to 1.
 * - `response`: the filter whose frequency response it is.
 */
export type EffectSketch<Values> =
  | { readonly view: SketchView; line(values: Values, at: number): number }
  | { readonly view: 'response'; filter(values: Values): SketchedFilter };

export type SketchedFilter = {
  readonly type: 'highpass' | 'lowpass';
  readonly frequency: number;
  readonly q: number;
};

type Compression = {
  readonly threshold: number;
  readonly ratio?: number;
  readonly knee?: number;
  readonly makeup?: number;
};

export const compressed = ({ threshold, ratio = 20, knee = 0, makeup = 0 }: Compression, level: number): number =>
  compression(level, { threshold, ratio, knee }) + makeup;

export const waved = ({ rate, depth }: { readonly rate: number; readonly depth: number }, across: number): number =>
  0.5 - Math.sin(4 * Math.PI * across * rate) * depth * 0.35;
