/*
 * Opens productions on in-memory storage, with a fixed account unless a test names another and an
 * initial state taken at the current moment. Given services are spread last, so each one replaces
 * its default: the memory store, the platform's fetch or the absent bridge. The test form goes
 * through the viewless one and only adds the closing.
 */
import { onTestFinished } from 'vitest';
import { initialState } from '../initial-state.ts';
import type { Area } from '../shell/area.ts';
import { createMemoryStore } from '../shell/engine/memory-storage.ts';
import { currentMoment } from '../shell/engine/moment.ts';
import { openProduction, type Production } from '../shell/engine/production.ts';
import type { Account } from '../shell/model/account.ts';
import type { Services } from '../shell/services.ts';

const ruth: Account = { id: 'account-1', email: 'ruth@church.test', name: 'Ruth', createdAt: '' };

type Opening = readonly [areas?: readonly Area[], services?: Partial<Services>, account?: Account];

/** The given areas at work, without any view. Whoever opens it closes it. */
export const openViewless = (...[areas = [], services, account = ruth]: Opening): Production =>
  openProduction({
    account,
    initial: initialState(currentMoment()),
    areas,
    services: { storage: createMemoryStore(), fetch, bridge: undefined, ...services },
  });

/** The same, but it ends with its test. */
export function openTestProduction(...opening: Opening): Production {
  const production = openViewless(...opening);
  // Vitest calls this once the running test is over, also when it fails.
  onTestFinished(production.close);
  return production;
}
