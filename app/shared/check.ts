import { asRecord, isRecord } from './record.ts';
import { entryRenewal, type Renewable, type Renewal, recordRenewal, renewed } from './renewal.ts';

/** Tells whether a value from outside is what it should be. The compiler holds it to the type that it speaks for. */
export type Check<T> = Renewable & ((value: unknown) => value is T);

const renewing = <T>(check: (value: unknown) => value is T, renew: Renewal | undefined): Check<T> =>
  renew ? Object.assign(check, { renew }) : check;

/** Reads what was stored by any release. Nothing when it can't be read. */
export function readAs<T>(check: Check<T>, stored: unknown): T | undefined {
  const value = renewed(check, stored);
  return check(value) ? value : undefined;
}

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

/** Those of a stored list that can be read. */
export const readEach = <T>(check: Check<T>, stored: readonly unknown[]): readonly T[] =>
  stored.map((entry) => renewed(check, entry)).filter(check);

/** Some record, whose own check or defaults come with whoever uses it. It stands for any type. */
export const isAnyRecord: Check<never> = (value): value is never => isRecord(value);

/** Some list, whose entries are checked one by one. It stands for any type. */
export const isAnyList: Check<never> = (value): value is never => Array.isArray(value);

/** For what has a check, and a sentence, of its own. It stands for any type. */
export const isAnything: Check<never> = (_): _ is never => true;

/** The check, for values that have grown as those of another one. */
export const growingAs = <T>(check: (value: unknown) => value is T, { renew }: Renewable): Check<T> =>
  renewing((value): value is T => check(value), renew);

/** Some record, as `isAnyRecord`, that has grown as those of its own check. */
export const isRecordLike = (exact: Renewable): Check<never> => growingAs(isAnyRecord, exact);

/** A validation that fails with a sentence, as a check. */
export const passes = <T>(validate: (value: unknown) => asserts value is T, exact: Renewable): Check<T> =>
  growingAs((value): value is T => {
    try {
      validate(value);
      return true;
    } catch {
      return false;
    }
  }, exact);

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

export const isListOf = <T>(check: Check<T>): Check<readonly T[]> =>
  renewing((value): value is readonly T[] => Array.isArray(value) && value.every(check), entryRenewal(check));

/** A record that holds its entries by their ids. */
export const isRecordWithEach = <T>(check: Check<T>): Check<Readonly<Record<string, T>>> =>
  renewing(
    (value): value is Readonly<Record<string, T>> => isRecord(value) && Object.values(value).every(check),
    entryRenewal(check),
  );

export const isNullOr = <T>(check: Check<T>): Check<T | null> =>
  renewing((value): value is T | null => value === null || check(value), check.renew);

export const isOptional = <T>(check: Check<T>): Check<T | undefined> =>
  renewing((value): value is T | undefined => value === undefined || check(value), check.renew);

export type Members<T> = { readonly [K in keyof Required<T>]: Check<T[K]> };

/**
 * Checks each member of a record; the compiler asks for all of them. Unknown members are let through. A member that was
 * added after the record had first been stored stands in `later` too, with the value that old records get.
 */
export function isRecordOf<T>(members: Members<T>, later: Partial<T> = {}): Check<T> {
  const checks = Object.entries<Check<unknown>>(members);
  return renewing(
    (value): value is T => {
      const record = asRecord(value);
      return checks.every(([name, check]) => check(record[name]));
    },
    recordRenewal(later, members),
  );
}

/** A record with these members and no others. */
export function isExactRecordOf<T>(members: Members<T>, later?: Partial<T>): Check<T> {
  const hasMembers = isRecordOf<T>(members, later);
  return growingAs(
    (value): value is T =>
      isRecord(value) && Object.keys(value).every((name) => Object.hasOwn(members, name)) && hasMembers(value),
    hasMembers,
  );
}
