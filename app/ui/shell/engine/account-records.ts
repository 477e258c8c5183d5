import { type Check, isText, readAs, readEach } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import type { KeyValueStore } from './storage.ts';

/** A record in a list that all accounts of this computer share. */
export type AccountRecord = {
  readonly accountEmail: string;
  /** ISO 8601. */
  readonly savedAt: string;
};

const isOf = (email: string) => (record: unknown) =>
  String(asRecord(record).accountEmail).toLowerCase() === email.toLowerCase();

const isReadable = (list: unknown): list is readonly unknown[] =>
  Array.isArray(list) && list.every((entry) => isText(asRecord(entry).accountEmail));

export const newestFirst = <T extends AccountRecord>(records: readonly T[]): readonly T[] =>
  [...records].sort((a, b) => (a.savedAt < b.savedAt ? 1 : Number(a.savedAt > b.savedAt) * -1));

/** The account's records that can be read, newest first; none when the list holds something of nobody's. */
export function readAccountRecords<T extends AccountRecord>(
  storage: KeyValueStore,
  email: string,
  key: string,
  isRecord: Check<T>,
): readonly T[] {
  const list = storage.get(key);
  if (!isReadable(list)) return [];
  return newestFirst(readEach(isRecord, list.filter(isOf(email))));
}

/**
 * Whether the account's records were replaced. Those that couldn't be read stay, and a list that holds something of
 * nobody's is never rewritten.
 */
export async function saveAccountScopedList(
  storage: KeyValueStore,
  email: string,
  records: readonly AccountRecord[],
  key: string,
  isRecord: Check<AccountRecord>,
): Promise<boolean> {
  const list = storage.get(key) ?? [];
  if (!isReadable(list)) return false;
  const isOwn = isOf(email);
  try {
    await storage.set(key, [...list.filter((entry) => !isOwn(entry) || !readAs(isRecord, entry)), ...records]);
    return true;
  } catch {
    await storage.set(key, list).catch(() => {});
    return false;
  }
}
