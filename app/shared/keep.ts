/**
 * The new value, with every part that equals the old one replaced by the old one itself. After this, `===` tells
 * whether something changed, and nothing below restarts because a record was rebuilt with the same content.
 */
export function keep<T>(previous: T, next: T): T {
  if (Object.is(previous, next)) return previous;
  if (Array.isArray(previous) && Array.isArray(next)) return keepList(previous, next) as T;
  if (isRecord(previous) && isRecord(next)) return keepRecord(previous, next) as T;
  return next;
}

/** A LUT has near a million numbers: they are compared in one loop, before anything is built. */
function hasSameEntries(previous: readonly unknown[], next: readonly unknown[]): boolean {
  if (previous.length !== next.length) return false;
  for (let at = 0; at < next.length; at += 1) if (!Object.is(previous[at], next[at])) return false;
  return true;
}

function keepList(previous: readonly unknown[], next: readonly unknown[]): readonly unknown[] {
  if (hasSameEntries(previous, next)) return previous;
  let changed = previous.length !== next.length;
  let known: ReadonlySet<unknown> | undefined;
  const kept = next.map((item, index) => {
    const result = keep(previous[index], item);
    changed ||= result !== previous[index];
    if (result === item || result === previous[index]) return result;
    // An entry that only moved stays itself, however much it has in common with the one that stood there.
    known ??= new Set(previous);
    return known.has(item) ? item : result;
  });
  if (!changed) return previous;
  return kept.every((item, index) => item === next[index]) ? next : kept;
}

function keepRecord(previous: Record<string, unknown>, next: Record<string, unknown>): Record<string, unknown> {
  const keys = Object.keys(next);
  let changed = Object.keys(previous).length !== keys.length;
  let kept = next;
  for (const key of keys) {
    const [before, value] = [previous[key], next[key]];
    const result = typeof value === 'object' ? keep(before, value) : value;
    changed ||= result !== before || (before === undefined && !Object.hasOwn(previous, key));
    if (Object.is(result, value)) continue;
    if (kept === next) kept = { ...next };
    kept[key] = result;
  }
  return changed ? kept : previous;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}

/** Whether both hold the same content. As in JSON, a member that is undefined counts as absent. */
export function sameContent(a: unknown, b: unknown): boolean {
  if (a === b || Object.is(a, b)) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => sameContent(item, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  return (
    Object.keys(a).every((key) => sameContent(a[key], b[key])) &&
    Object.keys(b).every((key) => Object.hasOwn(a, key) || b[key] === undefined)
  );
}

/** A selector that builds a record, and gives the same record again while its content is the same. */
export function steady<A extends readonly unknown[], T>(build: (...input: A) => T): (...input: A) => T {
  let latest: T | undefined;
  return (...input) => {
    const built = build(...input);
    latest = latest === undefined ? built : keep(latest, built);
    return latest;
  };
}

/** Builds anew only when it is given something else than the last time. */
export function remembered<A extends readonly unknown[], T>(build: (...input: A) => T): (...input: A) => T {
  let latest: { readonly input: A; readonly built: T } | undefined;
  return (...input) => {
    if (!latest?.input.every((one, index) => Object.is(one, input[index]))) latest = { input, built: build(...input) };
    return latest.built;
  };
}
