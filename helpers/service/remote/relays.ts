import type { RemoteStateSnapshot } from '../../../app/shared/remote-state.ts';
import { CommandQueue } from './command-queue.ts';
import { Uploads } from './uploads.ts';

/** A computer polls twice a second, unless a command keeps it. */
const AWAY_AFTER_MS = 8000;
const FORGOTTEN_AFTER_MS = 10 * 60_000;

/** What is under way in one session. */
export type Relay = {
  readonly commands: CommandQueue;
  readonly uploads: Uploads;
  state?: RemoteStateSnapshot;
  polledAt: number;
};

/** In memory only: a command must not outlast a restart, and a fader must not wait for a disk. */
export class Relays {
  readonly #relays = new Map<string, Relay>();
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#now = now;
  }

  of(session: string): Relay {
    return this.#relays.get(session) ?? this.#open(session);
  }

  polled(session: string, state: RemoteStateSnapshot | undefined): void {
    const relay = this.of(session);
    relay.state = state ?? relay.state;
    relay.polledAt = this.#now();
  }

  /** What the computer shows; nothing while it is away. */
  state(session: string): RemoteStateSnapshot | undefined {
    const { state, polledAt } = this.of(session);
    return this.#now() < polledAt + AWAY_AFTER_MS ? state : undefined;
  }

  close(session: string): void {
    this.#relays.delete(session);
  }

  #open(session: string): Relay {
    for (const [old, { polledAt }] of this.#relays) if (polledAt < this.#now() - FORGOTTEN_AFTER_MS) this.close(old);
    const relay = { commands: new CommandQueue(this.#now), uploads: new Uploads(this.#now), polledAt: this.#now() };
    this.#relays.set(session, relay);
    return relay;
  }
}
