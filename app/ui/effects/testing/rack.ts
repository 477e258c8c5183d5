/*
 * Builds racks and inserts for tests, with the chains held in a signal in memory.
 */
import { Signal } from '../../shell/signal.ts';
import { BuiltinRack } from '../engine/builtin-rack.ts';
import {
  type BuiltinChains,
  type BuiltinInsert,
  type EffectValues,
  newBuiltinInsert,
} from '../model/builtin-insert.ts';
import type { EffectKind } from '../model/effect-catalog.ts';

/** A rack whose chains are kept nowhere else. */
export function rackOf(first: BuiltinChains = {}): BuiltinRack {
  const chains = new Signal(first);
  // Copies the record, so the chains of other strips stay as they were.
  const set = (stripId: string, chain: readonly BuiltinInsert[]) => chains.set({ ...chains.get(), [stripId]: chain });
  return new BuiltinRack({ get: chains.get, subscribe: chains.subscribe, set });
}

/** Its kind is its id. */
export function insertOf(kind: EffectKind, values: EffectValues = {}): BuiltinInsert {
  const insert = newBuiltinInsert(kind, () => kind);
  // The given values go last and win over the defaults; those not named keep theirs.
  return { ...insert, values: { ...insert.values, ...values } };
}
