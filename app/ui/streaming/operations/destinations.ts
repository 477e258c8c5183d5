import type { Operation } from '../../shell/operation.ts';
import { type StreamDestination, streamDestinationProblem } from '../model/destination.ts';
import { rememberKeys, withKeys } from '../model/stream-keys.ts';
import { changeStreaming } from './change-streaming.ts';

/** A new key or server counts as confirmed exactly when it could be published to. */
export const updateDestination: Operation<[id: string, fields: Partial<Omit<StreamDestination, 'id'>>]> = (
  state,
  moment,
  id,
  fields,
) => {
  const destinations = state.streaming.destinations.map((destination) => {
    if (destination.id !== id) return destination;
    const changed = { ...destination, ...fields };
    const movesIt = 'streamKey' in fields || 'ingestUrl' in fields;
    return movesIt ? { ...changed, connected: streamDestinationProblem(changed) === '' } : changed;
  });
  return changeStreaming(state, moment, { destinations });
};

/** Its key is forgotten with it: whoever takes a destination away by hand wants it gone. */
export const removeDestination: Operation<[id: string]> = (state, _, id) => {
  const { destinations, keptKeys, configuringDestinationIds } = state.streaming;
  const name = destinations.find((destination) => destination.id === id)?.name || 'Destination';
  return {
    state: {
      ...state,
      streaming: {
        ...state.streaming,
        destinations: destinations.filter((destination) => destination.id !== id),
        keptKeys: keptKeys.filter(({ destinationId }) => destinationId !== id),
        configuringDestinationIds: configuringDestinationIds.filter((configuring) => configuring !== id),
        status: `${name} removed`,
      },
    },
  };
};

/** Gives the destinations back the keys that they had in an earlier list. */
export const takeKeysFrom: Operation<[earlier: readonly StreamDestination[]]> = (state, _, earlier) => {
  const { streaming } = state;
  const keptKeys = rememberKeys(rememberKeys(streaming.keptKeys, streaming.destinations), earlier);
  const destinations = withKeys(streaming.destinations, keptKeys);
  return { state: { ...state, streaming: { ...streaming, keptKeys, destinations } } };
};
