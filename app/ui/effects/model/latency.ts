/*
 * Adds up the delay of a chain's inserts, counting a bypassed one as none, and divides the samples
 * by the rate for seconds.
 */
import type { BuiltinInsert } from './builtin-insert.ts';
import { type EffectKind, effectCatalog } from './effect-catalog.ts';

/** In samples. */
export function effectLatency(kind: EffectKind, rate: number): number {
  const { latency } = effectCatalog[kind];
  return typeof latency === 'number' ? latency : latency(rate);
}

/** In seconds. */
export const chainLatency = (chain: readonly BuiltinInsert[], rate: number): number =>
  chain.reduce((sum, { kind, bypass }) => sum + (bypass ? 0 : effectLatency(kind, rate)), 0) / rate;
