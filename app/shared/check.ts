import { asRecord } from './record.ts';

/** Tells whether a value from outside is what it should be. The compiler holds it to the type that it speaks for. */
export type Check<T> = (value: unknown) => value is T;

export const isText: Check<string> = (value) => typeof value === 'string';
export const isTextUpTo =
  (longest: number): Check<string> =>
  (value): value is string =>
    typeof value === 'string' && value.length <= longest;
export const isTextLike =
  (pattern: RegExp): Check<string> =>
  (value): value is string =>
    typeof value === 'string' && pattern.test(value);
export const isFlag: Check<boolean> = (value) => typeof value === 'boolean';
/** An endless one would keep whoever counts up to it busy for ever. */
export const isNumber: Check<number> = (value): value is number => Number.isFinite(value);

/** Some record, whose own check or defaults come with whoever uses it. It stands for any type. */
export const isAnyRecord: Check<never> = (value): value is never =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const isWithin =
  (least: number, most: number): Check<number> =>
  (value): value is number =>
    typeof value === 'number' && value >= least && value <= most;

export const isWholeWithin =
  (least: number, most: number): Check<number> =>
  (value): value is number =>
    Number.isInteger(value) && isWithin(least, most)(value);

export const isByte = isWholeWithin(0, 255);

/** As this program writes them, in small letters. */
export const isSha256 = isTextLike(/^[0-9a-f]{64}$/);

export const isOneOf =
  <const T>(choices: readonly T[]): Check<T> =>
  (value): value is T =>
    choices.some((choice) => choice === value);

export const isListOf =
  <T>(check: Check<T>): Check<readonly T[]> =>
  (value): value is readonly T[] =>
    Array.isArray(value) && value.every(check);

export const isNullOr =
  <T>(check: Check<T>): Check<T | null> =>
  (value): value is T | null =>
    value === null || check(value);

export const isOptional =
  <T>(check: Check<T>): Check<T | undefined> =>
  (value): value is T | undefined =>
    value === undefined || check(value);

/** Checks each member of a record; the compiler asks for all of them. Unknown members are let through. */
export function isRecordOf<T>(members: { readonly [K in keyof Required<T>]: Check<T[K]> }): Check<T> {
  const checks = Object.entries<Check<unknown>>(members);
  return (value): value is T => {
    const record = asRecord(value);
    return checks.every(([name, check]) => check(record[name]));
  };
}
