import { sameContent } from '../../../shared/keep.ts';
import { asRecord } from '../../../shared/record.ts';
import type { KeyValueStore } from './storage.ts';

type Device = { readonly id: string; readonly name: string | null };

/**
 * The browser makes a device's id of its socket or its number, and next Sunday those may be others. What people have
 * chosen or taught goes by the id under which the device was seen first: there the store has it as it was seen last. Of
 * two missing ones that are called alike, none is guessed: it would stand in for the other.
 */
export function lastingIds(store: KeyValueStore, key: string, devices: readonly Device[]): readonly string[] {
  const known = asRecord(store.get(key));
  const all = Object.keys(known);
  const there = devices.map((device) => all.find((id) => sameContent(known[id], device)));
  const ids = devices.map(({ id, name }, at) => {
    if (there[at]) return there[at];
    const missing = all.filter((one) => asRecord(known[one]).name === name && !there.includes(one));
    const strangers = devices.filter((one, place) => one.name === name && !there[place]);
    if (missing[0] && missing.length === 1 && strangers.length === 1) return missing[0];
    let free = id;
    while (Object.hasOwn(known, free)) free += ` ${name}`;
    return free;
  });
  if (there.includes(undefined)) {
    const seen = Object.fromEntries(devices.map((device, at) => [ids[at], device]));
    store.set(key, { ...known, ...seen }).catch(() => {});
  }
  return ids;
}
