import { type Table, tableNamesIn, withTables } from '../../../shared/number-tables.ts';
import { asRecord } from '../../../shared/record.ts';
import { wait } from '../../../shared/waiting.ts';

const RETRY_MS = 1000;

/** What a LUT is part of. While its table is on the way, this stays as it was. */
const looks = ['masterEffects', 'captureLut'];

/**
 * Gives messages their LUTs back, each fetched once. No message waits for one: the words go on under the last look, and
 * the message is passed on again when the table has come.
 */
export class TableFollower {
  readonly #fetchTable: (name: string) => Promise<Table | undefined>;
  readonly #pass: (message: unknown) => void;
  readonly #tables = new Map<string, Table>();
  readonly #asked = new Set<string>();
  #newest: unknown;
  #passed: unknown;

  constructor(fetchTable: (name: string) => Promise<Table | undefined>, pass: (message: unknown) => void) {
    this.#fetchTable = fetchTable;
    this.#pass = pass;
  }

  hear(message: unknown): void {
    this.#newest = message;
    const names = tableNamesIn(message);
    for (const name of this.#tables.keys()) if (!names.includes(name)) this.#tables.delete(name);
    for (const name of names) if (!this.#tables.has(name) && !this.#asked.has(name)) void this.#fetch(name);
    this.#passed = this.#withLastLook(message, this.#passed);
    this.#pass(this.#passed);
  }

  close(): void {
    this.#newest = undefined;
  }

  async #fetch(name: string): Promise<void> {
    this.#asked.add(name);
    const isWanted = (): boolean => tableNamesIn(this.#newest).includes(name);
    while (isWanted() && !this.#tables.has(name)) {
      const table = await this.#fetchTable(name).catch(() => undefined);
      if (table) this.#tables.set(name, table);
      else await wait(RETRY_MS);
    }
    this.#asked.delete(name);
    if (isWanted()) this.hear(this.#newest);
  }

  #withLastLook(value: unknown, before: unknown, key = ''): unknown {
    if (tableNamesIn(value).every((name) => this.#tables.has(name))) return withTables(value, this.#tables);
    if (looks.includes(key)) return before;
    // Another layer's LUT is not this one's last look.
    const last = asRecord(before).id === asRecord(value).id ? asRecord(before) : {};
    if (Array.isArray(value)) return value.map((item, index) => this.#withLastLook(item, last[index]));
    const parts = Object.entries(asRecord(value));
    return Object.fromEntries(parts.map(([name, part]) => [name, this.#withLastLook(part, last[name], name)]));
  }
}
