/** What a value's JSON text would say, without writing it. Values are never changed in place, so answers can be kept. */

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

const writtenEntries = (value: object): [string, unknown][] =>
  Object.entries(value).filter(([, field]) => field !== undefined);

/** Whether both say the same. Parts that they share aren't looked into. */
export function sameJson(a: unknown, b: unknown): boolean {
  if (Object.is(a, b) || a === b) return true;
  if (!isObject(a) || !isObject(b)) return false;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => sameJson(item, b[index]));
  }
  if (Array.isArray(a) || Array.isArray(b)) return false;
  const ours = writtenEntries(a);
  const theirs = new Map(writtenEntries(b));
  return ours.length === theirs.size && ours.every(([key, field]) => sameJson(field, theirs.get(key)));
}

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
