import { beforeEach, onTestFinished, vi } from 'vitest';
import { initialState } from '../../initial-state.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { currentMoment } from '../../shell/engine/moment.ts';
import { openProduction } from '../../shell/engine/production.ts';
import type { Services } from '../../shell/services.ts';
import { remoteAreas } from '../engine/registry.ts';
import { remote } from '../index.ts';

// All that these areas need of a page.
beforeEach(() => void vi.stubGlobal('window', new EventTarget()));

const account = { id: 'account-1', email: 'ruth@example.org', name: 'Ruth', createdAt: '' };

/** The starter service with its remote areas. Ends with its test. */
export function openConsole(services: Partial<Services> = {}) {
  const production = openProduction({
    account,
    initial: initialState(currentMoment()),
    areas: [remote],
    services: { storage: createMemoryStore(), bridge: undefined, fetch: async () => Response.error(), ...services },
  });
  onTestFinished(() => production.close());
  const registry = production.engines.get(remoteAreas);
  return {
    ...production,
    registry,
    /** What its sender is told. */
    run: (command: unknown) =>
      registry.executeRemoteCommand(command).then(
        () => 'Applied on computer',
        (refusal: Error) => refusal.message,
      ),
    view() {
      const { queues } = registry.remoteStateSnapshot();
      if (!queues) throw new Error('The queues are not published');
      return queues;
    },
  };
}
