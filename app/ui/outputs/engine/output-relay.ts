import { tablesIn } from '../../../shared/number-tables.ts';
import { Alarm } from '../../../shared/waiting.ts';
import type { OutputRelayMessage } from '../model/relay.ts';
import { Pace } from './pace.ts';
import { RelayTables } from './relay-tables.ts';

const REPEAT_MS = 60_000;

/** A lost post is made once more after this time; from then on the repeats take over. */
const RETRY_MS = 5000;

/** Receivers ask once a second: a dragged slider needs no more posts than this lets through. */
const REST_MS = 300;

/** A post without an answer must not hold back the cues after it. */
const PATIENCE_MS = 10_000;

/**
 * Sends Program to the service for receivers on other computers. One post at a time and then the newest message, so
 * that no post overtakes a later one.
 */
export class OutputRelay {
  private readonly fetch: typeof globalThis.fetch;
  private readonly pace = new Pace(REST_MS, () => void this.postLatest());
  private readonly tables: RelayTables;
  private latest: OutputRelayMessage | undefined;
  private posting = false;
  private wasLost = false;
  private readonly repeat = new Alarm();
  private isClosed = false;

  constructor(fetch: typeof globalThis.fetch) {
    this.fetch = fetch;
    this.tables = new RelayTables(fetch);
  }

  send(message: OutputRelayMessage): void {
    this.latest = message;
    this.sendAgain(message, REPEAT_MS);
    if (!this.posting) this.pace.ask();
  }

  close(): void {
    this.isClosed = true;
    this.repeat.stop();
    this.pace.cancel();
  }

  private sendAgain(message: OutputRelayMessage, afterMs: number): void {
    this.repeat.set(afterMs, () => this.send(message));
  }

  private async postLatest(): Promise<void> {
    const message = this.latest;
    if (!message) return;
    this.latest = undefined;
    this.posting = true;
    const isLost = !(await this.post(message));
    this.posting = false;
    if (this.isClosed) return;
    if (isLost && !this.wasLost && !this.latest) this.sendAgain(message, RETRY_MS);
    this.wasLost = isLost && !this.latest;
    if (this.latest) this.pace.ask();
  }

  /** Whether the service took it. A console without the service still has its own windows. */
  private async post(message: OutputRelayMessage): Promise<boolean> {
    const { fetch } = this;
    const patience = new AbortController();
    const timer = setTimeout(() => patience.abort(), PATIENCE_MS);
    try {
      const hasTables = tablesIn(message).length > 0;
      const reply = await fetch('/api/output-relay', {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(hasTables ? await this.tables.named(message) : message),
        signal: patience.signal,
      });
      // Read in any case: the browser keeps an answer that nobody reads for as long as the page stands.
      const answer = await reply.json().catch(() => undefined);
      if (hasTables && reply.ok) void this.tables.send(answer?.missing ?? [], message);
      return reply.ok;
    } catch {
      return false;
    } finally {
      clearTimeout(timer);
    }
  }
}
