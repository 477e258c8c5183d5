import { dbToGain } from '../../../shared/decibels.ts';
import type { EffectValues } from '../../effects/model/builtin-insert.ts';
import { keeping } from '../studio-processor.ts';

/** All that can be worked out before the samples come. Each kind reads its share. */
export function settingsOf(rate: number, values: EffectValues) {
  const { threshold = -24, ratio = 3, knee = 0, range = 0, hysteresis = 0, hold = 0, link = 1, rms = 0 } = values;
  const { attack = 0, release = 0.15, time = 0.08, sustain = 0, makeup = 0, ceiling = -1 } = values;
  const { frequency = 80, detector = frequency, low = 180, high = 3500 } = values;
  const { lowGain = 0, midGain = 0, highGain = 0 } = values;
  const pole = (hertz: number) => Math.exp((-2 * Math.PI * hertz) / rate);
  return {
    threshold,
    ratio,
    knee,
    range,
    link,
    isRms: rms !== 0,
    holdSamples: Math.round(hold * rate),
    attack: keeping(rate, attack > 0 ? attack : 0.002),
    release: keeping(rate, release),
    fast: keeping(rate, 0.001),
    slow: keeping(rate, time),
    /** A level that is turned by hand arrives as it does in the nodes around the processor. */
    glide: keeping(rate, 0.015),
    detector: pole(detector),
    low: pole(low),
    high: pole(high),
    /** The transient shaper's two levels, in dB: its attack is no time. */
    attackBoost: attack,
    sustain,
    thresholdGain: dbToGain(threshold),
    /** Of a gate: the level at which it closes, its gain when it is shut, and the level from which it is. */
    closing: dbToGain(threshold - hysteresis),
    shut: dbToGain(-range),
    shutBelow: dbToGain(threshold - range / (ratio - 1)),
    makeup: dbToGain(makeup),
    ceiling: dbToGain(ceiling),
    trims: [dbToGain(lowGain), dbToGain(midGain), dbToGain(highGain)] as const,
  };
}

export type Settings = Readonly<ReturnType<typeof settingsOf>>;
