import { remembered } from '../../../shared/keep.ts';
import { storedValue } from '../../shell/stored.ts';
import type { AudioRouting } from '../model/routing.ts';
import { keptRouting, ROUTING_KEY, readStoredRouting, type StoredRouting } from '../model/stored-routing.ts';

const asStored = remembered((routing: AudioRouting): StoredRouting => ({ version: 1, ...keptRouting(routing) }));

export const routingRow = storedValue({
  field: 'mixer.routing',
  key: ROUTING_KEY,
  scope: 'encoded account',
  select: ({ mixer }) => asStored(mixer.routing),
  apply(state, stored) {
    const routing = readStoredRouting(stored);
    return routing && { ...state, mixer: { ...state.mixer, routing } };
  },
});
