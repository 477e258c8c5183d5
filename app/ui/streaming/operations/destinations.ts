import type { Operation } from '../../shell/operation.ts';

/** Its key is forgotten with it: whoever takes a destination away by hand wants it gone. */
export const removeStreamDestination: Operation<[id: string]> = (state, _, id) => {
  const { destinations, keptKeys, configuringDestinationIds } = state.streaming;
  const name = destinations.find((destination) => destination.id === id)?.name ?? 'Destination';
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
