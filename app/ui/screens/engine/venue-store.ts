import { sameContent } from '../../../shared/keep.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import { normalizeOwner } from '../../shell/model/owner.ts';
import type { StoredVenues } from '../model/layouts.ts';
import { isVenueLayoutCollection, type VenueLayoutCollection } from '../model/venue.ts';
import { venueFileByteLimit } from '../model/venue-file.ts';

export type Saving = { readonly ok: boolean; readonly message: string };

const failed = (message: string): Saving => ({ ok: false, message });
const full = failed('Screen layouts not saved; storage unavailable or full');
const overtaken = failed(
  'Screen layouts changed in another tab. Your edits are still here; newer saved layouts were not overwritten.',
);

export function venueStorageKey(account: string): string {
  if (!account.trim() || account.length > 320) throw new Refusal('Account is unavailable');
  return `corvellan.screen-venues.v1.${encodeURIComponent(normalizeOwner(account))}`;
}

function parsed(text: unknown): unknown {
  try {
    return typeof text === 'string' && text.length <= venueFileByteLimit ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

export function readVenueCollection(store: KeyValueStore, key: string): StoredVenues {
  const text = store.get(key);
  if (text === undefined) return { collection: null, error: null };
  const collection = parsed(text);
  return isVenueLayoutCollection(collection)
    ? { collection, error: null }
    : {
        collection: null,
        error: 'Saved screen layouts could not be read. Existing data preserved; saving is blocked.',
      };
}

/** Writes only over `expected`: what this window read or saved last, `null` when nothing was stored. */
export async function saveVenueCollection(
  store: KeyValueStore,
  key: string,
  collection: VenueLayoutCollection,
  expected: VenueLayoutCollection | null,
): Promise<Saving> {
  if (!isVenueLayoutCollection(collection)) return failed('Screen layout is invalid; not saved');
  const stored = readVenueCollection(store, key);
  if (stored.error) return failed('Existing screen data could not be read; not overwritten');
  if (!sameContent(stored.collection, expected)) return overtaken;
  const text = JSON.stringify(collection);
  if (text.length > venueFileByteLimit) return full;
  return store.replace(key, store.get(key), text).then(
    (written) => (written ? { ok: true, message: 'Screen layouts saved on this computer' } : overtaken),
    () => full,
  );
}
