// The small checks that recur in every record of a show.

export const isNumberInRange = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && value >= least && value <= most;

export const isIntegerInRange = (value: unknown, least: number, most: number): value is number =>
  Number.isInteger(value) && isNumberInRange(value, least, most);

export const isUnitNumber = (value: unknown): value is number => isNumberInRange(value, 0, 1);

/** Ids are keys of looks, so the names that every object has are none. */
export const isSafeId = (value: unknown): value is string =>
  typeof value === 'string' &&
  /^[\w-]{1,80}$/.test(value) &&
  !['__proto__', 'constructor', 'prototype'].includes(value);

export const isTextWithin = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.length <= longest;

export const isShowName = (value: unknown): value is string => isTextWithin(value, 160) && value !== '';

export const isLabel = (value: unknown, longest: number): value is string =>
  isTextWithin(value, longest) && value.trim() !== '';

/** Says where a byte's meaning is documented. */
export const isNote = (value: unknown): value is string => isTextWithin(value, 500) && value.trim().length >= 3;

export const isHexColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);

export const isList = (value: unknown, most = Number.POSITIVE_INFINITY): value is readonly unknown[] =>
  Array.isArray(value) && value.length <= most;

/** Notes the value, and tells whether it had been noted before. */
export function seenBefore<T>(seen: Set<T>, value: T): boolean {
  return seen.size === seen.add(value).size;
}

/** The named members in this order, without those that are absent: how a record is written. */
export function pick<T extends object, K extends keyof T>(record: T, ...names: readonly K[]): Pick<T, K> {
  const picked: Partial<Pick<T, K>> = {};
  for (const name of names) if (record[name] !== undefined) picked[name] = record[name];
  return picked as Pick<T, K>;
}

export function omit<T>(record: Readonly<Record<string, T>>, name: string): Record<string, T> {
  return Object.fromEntries(Object.entries(record).filter(([key]) => key !== name));
}
