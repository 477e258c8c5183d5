/** A value from outside whose members are not known yet. */
export type Loose = Readonly<Record<string, unknown>>;

/** The value's members; none when it is no record. */
export function asRecord(value: unknown): Loose {
  return typeof value === 'object' && value !== null ? (value as Loose) : {};
}
