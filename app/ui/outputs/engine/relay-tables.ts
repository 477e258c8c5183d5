import { type Table, tableBytes, tableFrom, tablesIn, withTableNames } from '../../../shared/number-tables.ts';
import { tableStore } from '../../shell/engine/table-store.ts';
import type { OutputRelayMessage } from '../model/relay.ts';

type Fetch = typeof globalThis.fetch;

/** Seven megabytes over a weak network. */
const PATIENCE_MS = 60_000;

const addressOf = (name: string, relay: string, code: string): string =>
  `/api/output-relay/tables/${name}?${new URLSearchParams({ relay, code })}`;

/** The console's side: its posts name their LUTs, and the service gets those that it says it lacks. */
export class RelayTables {
  readonly #fetch: Fetch;
  readonly #sending = new Set<string>();
  #names = new Map<Table, string>();

  constructor(fetch: Fetch) {
    this.#fetch = fetch;
  }

  async named(message: OutputRelayMessage): Promise<unknown> {
    const naming = tablesIn(message).map(async (table) => [table, await tableStore.nameOf(table)] as const);
    this.#names = new Map(await Promise.all(naming));
    return withTableNames(message, (table) => this.#names.get(table));
  }

  /** No cue waits for it. One that is lost is asked for again with the next post. */
  async send(missing: readonly unknown[], { relayId, code }: OutputRelayMessage): Promise<void> {
    const fetch = this.#fetch;
    for (const [table, name] of this.#names) {
      if (!missing.includes(name) || this.#sending.has(name)) continue;
      this.#sending.add(name);
      const post = { method: 'POST', body: new Blob([tableBytes(table)]), signal: AbortSignal.timeout(PATIENCE_MS) };
      await fetch(addressOf(name, relayId, code), post).catch(() => {});
      this.#sending.delete(name);
    }
  }
}

/** The receiver's side. Nothing while the service hasn't got it yet. */
export async function fetchRelayTable(
  fetch: Fetch,
  name: string,
  relay: string,
  code: string,
): Promise<Table | undefined> {
  const reply = await fetch(addressOf(name, relay, code), { signal: AbortSignal.timeout(PATIENCE_MS) });
  return reply.ok ? tableFrom(await reply.arrayBuffer()) : undefined;
}
