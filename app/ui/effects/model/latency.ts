import type { BuiltinInsert } from './builtin-insert.ts';
import type { EffectKind } from './effect-catalog.ts';

export const TUNE_LATENCY = 4096;
const DENOISE_LATENCY = 2047;
/** A wave shaper at twice the rate has a filter on its way up and one on its way down. */
const OVERSAMPLING_LATENCY = 128;

export const limiterLookAhead = (rate: number): number => Math.ceil((rate * 6) / 1000);

/** In samples. It is the same when the processor has failed, or never came. */
export function effectLatency(kind: EffectKind, rate: number): number {
  if (kind === 'limiter') return limiterLookAhead(rate);
  if (kind === 'vocal-tune') return TUNE_LATENCY;
  if (kind === 'denoise') return DENOISE_LATENCY;
  return kind === 'saturation' || kind === 'exciter' ? OVERSAMPLING_LATENCY : 0;
}

/** In seconds. */
export const chainLatency = (chain: readonly BuiltinInsert[], rate: number): number =>
  chain.reduce((sum, { kind, bypass }) => sum + (bypass ? 0 : effectLatency(kind, rate)), 0) / rate;
