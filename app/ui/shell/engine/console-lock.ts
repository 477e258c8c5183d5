const NAME = 'corvellan-console-v1';

/** A window event: this console is about to close, and the service goes on in another window. */
export const HANDING_OVER = 'corvellan-console-handing-over';

/** A page that was reloaded may find the lock of its former self for a moment. */
const PATIENCE_MS = 700;
/** One that had sound running takes seconds to go, on a busy computer. */
const LINGER_MS = 15_000;
/** The other window saves before it gives way. */
const HANDOVER_MS = 5000;

/** One console of this computer stores and publishes. Two would overwrite each other's work. */
export class ConsoleLock {
  private readonly talk = new BroadcastChannel(NAME);
  private readonly closing = new AbortController();
  private readonly answered = new AbortController();
  private release: (() => void) | undefined;

  /** `asked`: another window wants control. Whoever agrees saves, and calls `giveUp`. */
  constructor(asked: () => void) {
    this.talk.onmessage = ({ data }) => {
      if (data === 'present') return this.answered.abort();
      if (!this.release) return;
      if (data === 'anybody') return this.talk.postMessage('present');
      window.dispatchEvent(new Event(HANDING_OVER));
      asked();
    };
  }

  /** For a page that has just loaded. A holder that doesn't answer is its former self, and is waited for. */
  async takeAtStart(): Promise<boolean> {
    if (await this.take()) return true;
    if (this.closing.signal.aborted) return false;
    this.talk.postMessage('anybody');
    return this.take(LINGER_MS, this.answered.signal);
  }

  /** Whether this window is the one from now on. */
  take(patience = PATIENCE_MS, ...endings: readonly AbortSignal[]): Promise<boolean> {
    const { locks } = navigator;
    // Without a secure origin there are no locks, and nobody to tell.
    if (!locks) return Promise.resolve(true);
    return new Promise((resolve) => {
      const hold = () =>
        new Promise<void>((release) => {
          this.release = release;
          resolve(true);
        });
      const signal = AbortSignal.any([AbortSignal.timeout(patience), this.closing.signal, ...endings]);
      locks.request(NAME, { signal }, hold).catch(() => resolve(false));
    });
  }

  /** Asks the window that has control for it. `false`: it doesn't answer. */
  takeOver(): Promise<boolean> {
    this.talk.postMessage('control');
    return this.take(HANDOVER_MS);
  }

  giveUp(): void {
    this.release?.();
    this.release = undefined;
  }

  close(): void {
    this.closing.abort();
    this.giveUp();
    this.talk.close();
  }
}
