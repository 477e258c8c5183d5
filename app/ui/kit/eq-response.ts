import { gainToDb } from '../../shared/decibels.ts';
import { filterQ } from '../../shared/filter-q.ts';

export type CurveBand = {
  readonly enabled: boolean;
  readonly type: BiquadFilterType;
  readonly frequency: number;
  readonly gain: number;
  readonly q: number;
  /** Of a low-pass or high-pass: so many behind each other. */
  readonly slope?: number;
};

/** The audible range, 20 Hz to 20 kHz, lies across a plot from 0 to 1. */
export const hertzAcross = (across: number): number => 20 * 1000 ** across;
export const acrossOf = (hertz: number): number => Math.log10(hertz / 20) / 3;
/** From +24 dB at the top, 0, to -24 dB at 1. */
export const downOf = (decibels: number): number => (24 - decibels) / 48;

/** It never sounds, and asks for no device. */
let context: OfflineAudioContext | undefined;

/** What the bands do together, in dB at so many points across. The browser's own filters tell it: what is seen is heard. */
export function eqResponse(bands: readonly CurveBand[], points: number): Float32Array {
  context ??= new OfflineAudioContext(1, 1, 48_000);
  const frequencies = new Float32Array(points).map((_, point) => hertzAcross(point / (points - 1)));
  const [magnitudes, phases] = [new Float32Array(points), new Float32Array(points)];
  let response = new Float32Array(points);
  for (const { enabled, type, frequency, gain, q, slope = 1 } of bands) {
    if (!enabled) continue;
    new BiquadFilterNode(context, { type, frequency, gain, Q: filterQ(type, q) }).getFrequencyResponse(
      frequencies,
      magnitudes,
      phases,
    );
    const stages = type === 'highpass' || type === 'lowpass' ? slope : 1;
    response = response.map((sum, point) => sum + stages * gainToDb(magnitudes[point] ?? 1));
  }
  return response;
}
