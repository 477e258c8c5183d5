import { sameContent } from '../../shared/keep.ts';
import type { State } from '../state.ts';
import type { Account } from './model/account.ts';
import { normalizeOwner } from './model/owner.ts';
import type { Reader } from './model/stored-reader.ts';
import type { Shell } from './shell.ts';
import type { KeyValueStore } from './storage.ts';

/** A part of the state that is kept between two starts: where it lies, and how it is read back. */
export type StoredValue<T = unknown> = {
  readonly key: string;
  /**
   * `computer`: shared by every account that signs in here. `account`: its own; one that has none yet starts from what
   * the computer kept before there were accounts.
   */
  readonly scope: 'computer' | 'account';
  readonly select: (state: State) => T;
  /** The state with the stored value in it; nothing when the value can't be read. */
  readonly apply: (state: State, stored: unknown) => State | undefined;
  /** Whether nothing of the stored value was left out. Absent: what can be applied is whole. */
  readonly isWhole?: (stored: unknown) => boolean;
};

/** Lets the compiler check each row against its own type. */
export function storedValue<T>(row: StoredValue<T>): StoredValue {
  return row;
}

/** A row for one field of an area's state. */
export function storedField<S extends keyof State, F extends keyof State[S]>(
  slice: S,
  field: F,
  key: string,
  scope: StoredValue['scope'],
  { read, isWhole }: Reader<State[S][F]>,
): StoredValue {
  return {
    key,
    scope,
    select: (state) => state[slice][field],
    apply(state, stored) {
      const value = read(stored);
      return value === undefined ? undefined : { ...state, [slice]: { ...state[slice], [field]: value } };
    },
    isWhole,
  };
}

export function accountStorageKey(key: string, email: string): string {
  return `${key}:${normalizeOwner(email)}`;
}

const keyOf = (row: StoredValue, account: Account): string =>
  row.scope === 'account' ? accountStorageKey(row.key, account.email) : row.key;

/** Puts what can't be read out of the way of the next write. On a full disk it stays where it is. */
export async function setAside(storage: KeyValueStore, key: string, value: unknown): Promise<void> {
  try {
    await storage.set(`${key}:corrupt`, value);
    if (storage.get(key) === value) await storage.delete(key);
  } catch {
    // Met again at the next start.
  }
}

export const SET_ASIDE = 'Some saved data could not be read; a copy of it is kept on this computer';

/** The state as it was left, and whether something of it had to be set aside. */
export function withStored(
  initial: State,
  rows: readonly StoredValue[],
  account: Account,
  storage: KeyValueStore,
): { readonly state: State; readonly damaged: boolean } {
  let state = initial;
  let damaged = false;
  for (const row of rows) {
    const key = keyOf(row, account);
    const stored = storage.get(key) ?? storage.get(row.key);
    if (stored === undefined) continue;
    const read = row.apply(state, stored);
    if (!read || row.isWhole?.(stored) === false) {
      void setAside(storage, key, stored);
      damaged = true;
    }
    state = read ?? state;
  }
  return { state, damaged };
}

/** What keeps a part of the state stored. */
export type Keeping = {
  /** Writes at once what waits to be written: the page may be about to go. */
  save(): void;
  /** Saves, and keeps nothing from then on. */
  end(): void;
};

/** One frame: however fast a control is dragged, its value is written no more often. */
const GATHER_MS = 16;
/** Somebody may make room on the disk without touching the console. */
const RETRY_MS = 10_000;

/** Writes each value when it changes. `refused` hears the first failure, and `null` when everything is stored again. */
export function keepStored(
  shell: Shell,
  rows: readonly StoredValue[],
  storage: KeyValueStore,
  refused: (problem: unknown) => void,
): Keeping {
  /** Changed or refused, and not on its way. */
  const due = new Set<StoredValue>();
  let failing = false;
  let gathering: ReturnType<typeof setTimeout> | undefined;
  let retrying: ReturnType<typeof setTimeout> | undefined;

  const write = async (row: StoredValue): Promise<void> => {
    try {
      await storage.set(keyOf(row, shell.account), row.select(shell.state));
    } catch (problem) {
      due.add(row);
      if (!failing) refused(problem);
      failing = true;
    }
  };
  const flush = async (): Promise<void> => {
    clearTimeout(gathering);
    clearTimeout(retrying);
    gathering = undefined;
    const rowsNow = [...due];
    due.clear();
    await Promise.all(rowsNow.map(write));
    if (!failing) return;
    if (due.size > 0) {
      retrying = setTimeout(() => void flush(), RETRY_MS);
    } else {
      failing = false;
      refused(null);
    }
  };
  const change = (row: StoredValue): void => {
    due.add(row);
    gathering ??= setTimeout(() => void flush(), GATHER_MS);
  };

  const endings = rows.map((row) => shell.watch(row.select, () => change(row)));
  for (const row of rows) {
    if (!sameContent(storage.get(keyOf(row, shell.account)), row.select(shell.state))) change(row);
  }
  const save = () => void flush();
  return {
    save,
    end() {
      for (const end of endings) end();
      void flush().finally(() => clearTimeout(retrying));
    },
  };
}
