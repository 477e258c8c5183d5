import { outputKey } from '../../../shared/output-windows.ts';
import { wait } from '../../../shared/waiting.ts';
import { type FromOutput, OUTPUT_TALK, type Standing, type ToOutput } from './output-talk.ts';

/** A page that can't answer within this time is as good as one that isn't there. */
const PATIENCE_MS = 5000;

const COMING_BACK_MS = 1000;

/** The output pages that are open on this computer, whoever opened them. */
export class OutputPages {
  private readonly talk = new BroadcastChannel(OUTPUT_TALK);
  private readonly origin = window.location.origin;
  private closed = false;

  /** The addresses of the open pages, by output key. */
  async open(): Promise<ReadonlyMap<string, string>> {
    const { held = [] } = (await navigator.locks?.query()) ?? {};
    return new Map(
      held.flatMap(({ name = '' }) => {
        const key = URL.canParse(name) && outputKey(new URL(name), this.origin);
        return key ? [[key, name] as const] : [];
      }),
    );
  }

  /** Tells the keys of the open outputs, now and whenever one opens or goes. Never where nobody can know. */
  follow(tell: (keys: readonly string[]) => void): void {
    if (!navigator.locks) return;
    const known = new Set<string>();
    const look = async (): Promise<void> => {
      const open = await this.open();
      if (this.closed) return;
      tell([...open.keys()]);
      for (const address of open.values()) {
        if (known.has(address)) continue;
        known.add(address);
        void this.left(address).then(async () => {
          known.delete(address);
          // A page that crashed is back by then.
          await wait(COMING_BACK_MS);
          await look();
        });
      }
    };
    this.talk.addEventListener('message', ({ data }: MessageEvent<ToOutput | FromOutput>) => {
      if ('from' in data && !known.has(data.from)) void look();
    });
    void look();
  }

  /** Waits for a page that was just opened. */
  opened(address: string): Promise<Standing | undefined> {
    return this.hear(address);
  }

  /** Where a page stands, after it went where it should. */
  ask(address: string, place?: Standing): Promise<Standing | undefined> {
    if (this.closed) return Promise.resolve(undefined);
    const answer = this.hear(address);
    this.talk.postMessage({ to: address, ...(place && { place }) } satisfies ToOutput);
    return answer;
  }

  /** Done when no page has that address any more. Where there are no locks, nobody can tell. */
  async left(address: string): Promise<void> {
    const { locks } = navigator;
    await (locks ? locks.request(address, () => {}) : new Promise(() => {}));
  }

  /** Asks a page to close its window. `false`: it is still there. */
  dismiss(address: string): Promise<boolean> {
    this.talk.postMessage({ to: address, close: true } satisfies ToOutput);
    // The page holds its lock to the last.
    return navigator.locks
      .request(address, { signal: AbortSignal.timeout(PATIENCE_MS) }, () => true)
      .catch(() => false);
  }

  close(): void {
    this.closed = true;
    this.talk.close();
  }

  private hear(address: string): Promise<Standing | undefined> {
    return new Promise((resolve) => {
      const settle = (standing?: Standing) => {
        clearTimeout(timer);
        this.talk.removeEventListener('message', listen);
        resolve(standing);
      };
      const listen = ({ data }: MessageEvent<ToOutput | FromOutput>) => {
        if ('from' in data && data.from === address) settle(data.standing);
      };
      const timer = setTimeout(settle, PATIENCE_MS);
      this.talk.addEventListener('message', listen);
    });
  }
}
