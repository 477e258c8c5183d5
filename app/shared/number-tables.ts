import { isSha256 } from './check.ts';
import { asRecord, type Loose } from './record.ts';

// A long list of numbers under the key `values`, such as the body of a LUT, is megabytes that never change. It is kept
// and sent once, as 64-bit floats under their SHA-256, and a name stands in its place wherever its record goes.

export type Table = readonly number[];
export type TableName = { readonly sha256: string; readonly length: number };

/** A shorter list isn't worth a name. */
const SHORTEST = 300;

const isTable = (value: unknown): value is Table =>
  Array.isArray(value) && value.length >= SHORTEST && value.every((entry) => typeof entry === 'number');
const isName = (value: unknown): value is TableName => isSha256(asRecord(value).sha256);

type Found = readonly (Table | TableName)[];

const nothing: Found = [];
/** Values are never changed in place: only what is new since the last question is looked through. */
const known = new WeakMap<object, Found>();

function foundIn(value: unknown): Found {
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return nothing;
  let found = known.get(value);
  if (!found) {
    const { values } = value as Loose;
    // A record that is asked anew with each step of a slider must not have its table walked each time.
    const isKnownTable = Array.isArray(values) && known.get(values)?.[0] === values;
    if (isKnownTable || isTable(values) || isName(values)) {
      found = [values];
      known.set(values, found);
    } else {
      const inside = Object.values(value).flatMap(foundIn);
      found = inside.length > 0 ? [...new Set(inside)] : nothing;
    }
    known.set(value, found);
  }
  return found;
}

export const tablesIn = (value: unknown): readonly Table[] => foundIn(value).filter((one) => Array.isArray(one));

export const tableNamesIn = (value: unknown): readonly string[] => [
  ...new Set(foundIn(value).flatMap((one) => (isName(one) ? [one.sha256] : []))),
];

/** A record for whose table `exchange` gives nothing is left out. */
function exchanged(value: unknown, exchange: (values: Table | TableName) => Table | TableName | undefined): unknown {
  const [first] = foundIn(value);
  if (!first) return value;
  if (Array.isArray(value)) return value.map((item) => exchanged(item, exchange));
  const record = asRecord(value);
  if (record.values !== first) {
    return Object.fromEntries(Object.entries(record).map(([key, part]) => [key, exchanged(part, exchange)]));
  }
  const values = exchange(first);
  return values && { ...record, values };
}

/** A table that has no name yet stays as it is. */
export function withTableNames(value: unknown, nameOf: (table: Table) => string | undefined): unknown {
  return exchanged(value, (values) => {
    const sha256 = isName(values) ? undefined : nameOf(values);
    return sha256 ? { sha256, length: values.length } : values;
  });
}

/** A record whose table isn't among these is left out. */
export function withTables(value: unknown, tables: ReadonlyMap<string, Table>): unknown {
  return exchanged(value, (values) => (isName(values) ? tables.get(values.sha256) : values));
}

export function tableBytes(table: Table): Uint8Array<ArrayBuffer> {
  const numbers = new Float64Array(table.length);
  // Given the list, the constructor would take forty times as long, and the page stand still for it.
  for (let at = 0; at < table.length; at += 1) numbers[at] = table[at] ?? 0;
  return new Uint8Array(numbers.buffer);
}

export const tableFrom = (bytes: ArrayBuffer): Table => Array.from(new Float64Array(bytes));
