import { remembered } from '../../../shared/keep.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { keyOf, storedValue } from '../../shell/stored.ts';
import type { AudioRouting } from '../model/routing.ts';
import { ROUTING_KEY, readStoredRouting, type StoredRouting } from '../model/stored-routing.ts';

const asStored = remembered((routing: AudioRouting): StoredRouting => ({ version: 1, routing }));

export const routingRow = storedValue({
  key: ROUTING_KEY,
  scope: 'encoded account',
  select: ({ mixer }) => asStored(mixer.routing),
  apply(state, stored) {
    const routing = readStoredRouting(stored);
    return routing && { ...state, mixer: { ...state.mixer, routing } };
  },
});

/** The shell has set it aside. A mixer without its buses sounds different, so the operator hears which part it was. */
export function tellOfUnreadableRouting(shell: Shell, { storage }: Services): () => void {
  const stored = storage.get(keyOf(routingRow, shell.account));
  if (stored !== undefined && !readStoredRouting(stored)) {
    shell.say(
      'Saved bus/routing data could not be loaded; its saved copy was preserved. Reopen a saved project to recover it.',
    );
  }
  return () => {};
}
