import { Endings } from '../../shared/endings.ts';
import { sameContent } from '../../shared/keep.ts';
import { Alarm } from '../../shared/waiting.ts';
import type { State, StateField } from '../state.ts';
import type { KeyValueStore } from './engine/storage.ts';
import type { StoreWriter } from './engine/store-writer.ts';
import type { Account } from './model/account.ts';
import { normalizeOwner } from './model/owner.ts';
import type { Reader } from './model/stored-reader.ts';
import type { Shell } from './shell.ts';

/** A part of the state that is kept between two starts: where it lies, and how it is read back. */
export type StoredValue<T = unknown> = {
  /** What it keeps. The field has its home here, and nowhere else comes back at a start. */
  readonly field: StateField;
  readonly key: string;
  /**
   * `computer`: shared by every account that signs in here. `account`: its own; one that has none yet starts from what
   * the computer kept before there were accounts. `encoded account`: the same, with the e-mail URL-encoded in the key.
   */
  readonly scope: 'computer' | 'account' | 'encoded account';
  readonly select: (state: State) => T;
  /** The state with the stored value in it; nothing when the value can't be read. */
  readonly apply: (state: State, stored: unknown) => State | undefined;
  /** Whether nothing of the stored value was left out. Absent: what can be applied is whole. */
  readonly isWhole?: (stored: unknown) => boolean;
  /** It grows with the years, and writing it holds the page: it isn't written with each letter, but when the hand rests. */
  readonly isLong?: boolean;
};

/** Lets the compiler check each row against its own type. */
export function storedValue<T>(row: StoredValue<T>): StoredValue {
  return row;
}

/** A row for one field of an area's state. */
export function storedField<S extends keyof State, F extends keyof State[S] & string>(
  slice: S,
  field: F,
  key: string,
  scope: StoredValue['scope'],
  { read, isWhole }: Reader<State[S][F]>,
): StoredValue {
  return {
    field: `${slice}.${field}`,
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

export function keyOf({ key, scope }: Pick<StoredValue, 'key' | 'scope'>, { email }: Account): string {
  if (scope === 'encoded account') return `${key}:${encodeURIComponent(normalizeOwner(email))}`;
  return scope === 'account' ? accountStorageKey(key, email) : key;
}

/** Keeps a copy of what can't be read. Fails on a full disk: then nothing may take its place. */
export function setAside(storage: KeyValueStore, key: string, value: unknown): Promise<void> {
  return storage.set(`${key}:corrupt`, value);
}

export const SET_ASIDE = 'Some saved data could not be read; a copy of it is kept on this computer';

/** For what changes how a service sounds: whoever opens the production hears which part was set aside. */
export const tellIfUnreadable =
  (row: StoredValue, sentence: string) =>
  (shell: Shell, { storage }: { readonly storage: KeyValueStore }): (() => void) => {
    const stored = storage.get(keyOf(row, shell.account));
    if (stored !== undefined && !row.apply(shell.state, stored)) shell.say(sentence);
    return () => {};
  };

/** The state as it was left, and whether something of it had to be set aside. */
export function withStored(
  initial: State,
  rows: readonly StoredValue[],
  account: Account,
  storage: KeyValueStore,
  writer: StoreWriter,
): { readonly state: State; readonly damaged: boolean } {
  let state = initial;
  let damaged = false;
  for (const row of rows) {
    const key = keyOf(row, account);
    const stored = storage.get(key) ?? storage.get(row.key);
    if (stored === undefined) continue;
    const read = row.apply(state, stored);
    if (!read || row.isWhole?.(stored) === false) {
      writer.setAside(key, stored);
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
/** What is long is written once, when the hand rests. */
export const REST_MS = 350;
/** Somebody who types steadily never rests, and a crash would cost all of it. */
export const LATEST_MS = 1000;

/** Writes each value when it changes. */
export function keepStored(
  shell: Shell,
  rows: readonly StoredValue[],
  storage: KeyValueStore,
  writer: StoreWriter,
): Keeping {
  const due = new Set<StoredValue>();
  const gathering = new Alarm();
  const resting = new Alarm();

  const save = (): void => {
    gathering.stop();
    resting.stop();
    for (const row of due) void writer.write(keyOf(row, shell.account), row.select(shell.state));
    due.clear();
  };
  const change = (row: StoredValue): void => {
    due.add(row);
    if (row.isLong) resting.set(REST_MS, save, LATEST_MS);
    else if (!gathering.isSet) gathering.set(GATHER_MS, save);
  };

  const endings = new Endings(rows.map((row) => shell.watch(row.select, () => change(row))));
  for (const row of rows) {
    if (!sameContent(storage.get(keyOf(row, shell.account)), row.select(shell.state))) change(row);
  }
  return {
    save,
    end() {
      endings.end();
      save();
    },
  };
}
