import { isRecordOf, isText } from '../../../shared/check.ts';
import type { StreamDestination } from './destination.ts';

/** A key, and the server that it was entered for. */
export type KeptStreamKey = {
  readonly destinationId: string;
  readonly ingestUrl: string;
  readonly streamKey: string;
};

export const isKeptStreamKey = isRecordOf<KeptStreamKey>({
  destinationId: isText,
  ingestUrl: isText,
  streamKey: isText,
});

/** Snapshots and files travel: they say where a stream goes, never with which key. */
export function withoutKeys(destinations: readonly StreamDestination[]): readonly StreamDestination[] {
  return destinations.map((destination) => ({ ...destination, streamKey: '' }));
}

/** The list with the last key of each of these destinations in it. */
export function rememberKeys(
  kept: readonly KeptStreamKey[],
  destinations: readonly StreamDestination[],
): readonly KeptStreamKey[] {
  const current = destinations
    .filter(({ streamKey }) => streamKey.trim() !== '')
    .map(({ id, ingestUrl, streamKey }) => ({ destinationId: id, ingestUrl, streamKey }));
  const replaced = new Set(current.map(({ destinationId }) => destinationId));
  return [...kept.filter(({ destinationId }) => !replaced.has(destinationId)), ...current];
}

/**
 * The destinations with the account's own keys. `strangers` come from another account's file: a key goes only to the
 * server that it was entered for, or going live would hand it to somebody else's.
 */
export function withKeys(
  destinations: readonly StreamDestination[],
  kept: readonly KeptStreamKey[],
  strangers = false,
): readonly StreamDestination[] {
  return destinations.map((destination) => {
    const own = kept.find(({ destinationId }) => destinationId === destination.id);
    const fits = own && (!strangers || own.ingestUrl === destination.ingestUrl);
    return { ...destination, streamKey: fits ? own.streamKey : '' };
  });
}
