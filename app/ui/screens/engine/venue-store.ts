/*
 * Keeps an account's venues as JSON text under a key made from the account. Reading and writing
 * pass the same shape check and the same length limit, and a failure of either check is a refusal,
 * not an empty or shortened collection. A failed save comes back as a `Saving` with `ok: false`,
 * so callers have to look at `ok` rather than catch.
 */
import { readAs } from '../../../shared/check.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { KeptRecord } from '../../shell/engine/kept-record.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import { normalizeOwner } from '../../shell/model/owner.ts';
import { isVenueLayoutCollection, type VenueLayoutCollection } from '../model/venue.ts';
import { venueFileByteLimit } from '../model/venue-file.ts';

export type Saving = { readonly ok: boolean; readonly message: string };

const FULL = 'Screen layouts not saved; storage unavailable or full';

export function venueStorageKey(account: string): string {
  if (!account.trim() || account.length > 320) throw new Refusal('Account is unavailable');
  // Normalizing comes before encoding, so spellings that `normalizeOwner` makes equal share one
  // key.
  return `corvellan.screen-venues.v1.${encodeURIComponent(normalizeOwner(account))}`;
}

function parsed(text: string): unknown {
  try {
    // Length is tested first, so oversized text is never parsed. It ends as `undefined`, just like
    // malformed JSON.
    return text.length <= venueFileByteLimit ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

export const keptVenues = (store: KeyValueStore, key: string): KeptRecord<VenueLayoutCollection> =>
  new KeptRecord(store, key, {
    read(text) {
      const collection = readAs(isVenueLayoutCollection, parsed(text));
      if (collection) return collection;
      throw new Refusal('Existing screen data could not be read; not overwritten');
    },
    write(collection) {
      refuseUnless(isVenueLayoutCollection(collection), 'Screen layout is invalid; not saved');
      const text = JSON.stringify(collection);
      refuseUnless(text.length <= venueFileByteLimit, FULL);
      return text;
    },
    overtaken:
      'Screen layouts changed in another tab. Your edits are still here; newer saved layouts were not overwritten.',
  });

/**
 * A `Refusal` raised by `write` keeps its own words; any other rejection is reported as FULL.
 */
export const saveVenues = (
  kept: KeptRecord<VenueLayoutCollection>,
  collection: VenueLayoutCollection,
): Promise<Saving> =>
  kept.save(collection).then(
    () => ({ ok: true, message: 'Screen layouts saved on this computer' }),
    (problem) => ({ ok: false, message: problem instanceof Refusal ? problem.message : FULL }),
  );
