import { asRecord } from './record.ts';

/** Tells whether a value from outside is what it should be. */
export type Check = (value: unknown) => boolean;

export const isText: Check = (value) => typeof value === 'string';
export const isFlag: Check = (value) => typeof value === 'boolean';
export const isNumber: Check = (value) => typeof value === 'number';
export const isAnyRecord: Check = (value) => typeof value === 'object' && value !== null && !Array.isArray(value);

export const isWithin =
  (least: number, most: number): Check =>
  (value) =>
    typeof value === 'number' && value >= least && value <= most;

export const isOneOf =
  (choices: readonly unknown[]): Check =>
  (value) =>
    choices.includes(value);

export const isListOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(check);

export const isNullOr =
  (check: Check): Check =>
  (value) =>
    value === null || check(value);

export const isOptional =
  (check: Check): Check =>
  (value) =>
    value === undefined || check(value);

/** Checks each member of a record; the compiler asks for all of them. Unknown members are let through. */
export function isRecordOf<T>(members: { readonly [K in keyof Required<T>]: Check }): (value: unknown) => value is T {
  const checks = Object.entries<Check>(members);
  return (value): value is T => {
    const record = asRecord(value);
    return checks.every(([name, check]) => check(record[name]));
  };
}
