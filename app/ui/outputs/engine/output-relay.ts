import type { OutputRelayMessage } from '../model/relay.ts';

const REPEAT_MS = 60_000;

/** A post without an answer must not hold back the cues after it. */
const PATIENCE_MS = 10_000;

/**
 * Sends Program to the service for receivers on other computers. One post at a time and then the newest message, so
 * that no post overtakes a later one. What gets lost comes with the next change or repeat.
 */
export class OutputRelay {
  private readonly fetch: typeof globalThis.fetch;
  private latest: OutputRelayMessage | undefined;
  private posting = false;
  private repeat: ReturnType<typeof setTimeout> | undefined;

  constructor(fetch: typeof globalThis.fetch) {
    this.fetch = fetch;
  }

  send(message: OutputRelayMessage): void {
    this.latest = message;
    clearTimeout(this.repeat);
    this.repeat = setTimeout(() => this.send(message), REPEAT_MS);
    if (!this.posting) void this.postLatest();
  }

  close(): void {
    clearTimeout(this.repeat);
    this.latest = undefined;
  }

  private async postLatest(): Promise<void> {
    this.posting = true;
    for (let message = this.take(); message; message = this.take()) await this.post(message);
    this.posting = false;
  }

  private take(): OutputRelayMessage | undefined {
    const { latest } = this;
    this.latest = undefined;
    return latest;
  }

  private async post(message: OutputRelayMessage): Promise<void> {
    const { fetch } = this;
    const patience = new AbortController();
    const timer = setTimeout(() => patience.abort(), PATIENCE_MS);
    try {
      await fetch('/api/output-relay', {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(message),
        signal: patience.signal,
      });
    } catch {
      // A console without the service still has its own windows.
    } finally {
      clearTimeout(timer);
    }
  }
}
