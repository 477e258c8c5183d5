import type { State } from '../state.ts';
import type { Account } from './model/account.ts';
import type { Shell } from './shell.ts';
import type { KeyValueStore } from './storage.ts';

/** A part of the state that is kept between two starts: where it lies, and how it is read back. */
export type StoredValue<T = unknown> = {
  readonly key: string;
  /** `computer`: shared by every account that signs in here. */
  readonly scope: 'computer' | 'account';
  readonly select: (state: State) => T;
  /** The state with the stored value in it; nothing when the value can't be read. */
  readonly apply: (state: State, stored: unknown) => State | undefined;
};

/** Lets the compiler check each row against its own type. */
export function storedValue<T>(row: StoredValue<T>): StoredValue {
  return row;
}

export function accountStorageKey(key: string, email: string): string {
  return `${key}:${email.trim().toLowerCase()}`;
}

const keyOf = (row: StoredValue, account: Account): string =>
  row.scope === 'account' ? accountStorageKey(row.key, account.email) : row.key;

/** The state as it was left. A value that can't be read is set aside under its key and `:unreadable`. */
export function withStored(
  state: State,
  rows: readonly StoredValue[],
  account: Account,
  storage: KeyValueStore,
): State {
  return rows.reduce((current, row) => {
    const key = keyOf(row, account);
    const stored = storage.get(key);
    if (stored === undefined) return current;
    const read = row.apply(current, stored);
    if (!read) void storage.set(`${key}:unreadable`, stored).catch(() => {});
    return read ?? current;
  }, state);
}

/** Writes each value when it changes. `refused` hears the first failure after a success, and `null` when it works again. */
export function keepStored(
  shell: Shell,
  rows: readonly StoredValue[],
  storage: KeyValueStore,
  refused: (problem: unknown) => void,
): () => void {
  let failing = false;
  const settle = (problem: unknown): void => {
    if ((problem !== null) === failing) return;
    failing = problem !== null;
    refused(problem);
  };
  const endings = rows.map((row) =>
    shell.watch(row.select, (value) => {
      storage.set(keyOf(row, shell.account), value).then(() => settle(null), settle);
    }),
  );
  return () => {
    for (const end of endings) end();
  };
}
