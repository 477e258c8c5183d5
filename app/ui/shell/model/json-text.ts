/** How long a value's JSON text would be, without writing it. Values are never changed in place, so answers can be kept. */

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

const writtenEntries = (value: object): [string, unknown][] =>
  Object.entries(value).filter(([, field]) => field !== undefined);

const lengths = new WeakMap<object, number>();

/** In characters. Only the parts that are new since the last question are measured. */
export function jsonLength(value: unknown): number {
  if (!isObject(value)) return JSON.stringify(value ?? null).length;
  const known = lengths.get(value);
  if (known !== undefined) return known;
  const parts = Array.isArray(value)
    ? value.map(jsonLength)
    : writtenEntries(value).map(([key, field]) => jsonLength(key) + ':'.length + jsonLength(field));
  const commas = Math.max(0, parts.length - 1);
  const length = parts.reduce((sum, part) => sum + part, '[]'.length + commas);
  lengths.set(value, length);
  return length;
}
