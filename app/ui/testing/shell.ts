import { initialState } from '../initial-state.ts';
import type { Moment } from '../shell/operation.ts';
import { createShell, type Shell } from '../shell/shell.ts';
import type { State } from '../state.ts';

const account = { id: 'account-1', email: 'ruth@church.test', name: 'Ruth', createdAt: '2026-01-04T08:00:00.000Z' };

/** A production for tests: the starter service, a clock that the test sets, and ids that count. */
export function openTestShell(change: (state: State) => State = (state) => state): {
  readonly shell: Shell;
  readonly clock: { now: number };
} {
  const clock = { now: 1_000_000 };
  let ids = 0;
  const newId = (prefix = 'id'): string => {
    ids += 1;
    return `${prefix}-${ids}`;
  };
  const moment = (): Moment => ({ now: clock.now, newId });
  return { shell: createShell(account, change(initialState(moment())), moment), clock };
}
