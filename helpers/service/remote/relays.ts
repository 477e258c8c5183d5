import type { RemoteStateSnapshot } from '../../../app/shared/remote-state.ts';
import { Places } from '../places.ts';
import type { Asker } from '../requests.ts';
import { CommandQueue } from './command-queue.ts';
import { Uploads } from './uploads.ts';

/** A computer polls twice a second, unless a command keeps it. */
const AWAY_AFTER_MS = 8000;
const FORGOTTEN_AFTER_MS = 10 * 60_000;

/** What is under way in one session. */
export type Relay = {
  readonly commands: CommandQueue;
  readonly uploads: Uploads;
  readonly state?: RemoteStateSnapshot;
  readonly polledAt: number;
  /** Since when its computer has been here without a break. */
  readonly cameAt: number;
  readonly isThisComputer: boolean;
};

/** In memory only: a command must not outlast a restart, and a fader must not wait for a disk. */
export class Relays {
  readonly #relays: Places<Relay>;
  readonly #now: () => number;

  constructor(now: () => number) {
    this.#relays = new Places(({ polledAt }) => polledAt < now() - FORGOTTEN_AFTER_MS);
    this.#now = now;
  }

  /** A session whose console has gone for good keeps nothing open. */
  get isAnyInUse(): boolean {
    return this.#relays.isAnyInUse;
  }

  /** Until its computer polls, an empty one that is not kept. */
  of(session: string): Relay {
    this.#relays.forgetAbandoned();
    return (
      this.#relays.get(session) ?? {
        commands: new CommandQueue(this.#now),
        uploads: new Uploads(this.#now),
        polledAt: 0,
        cameAt: 0,
        isThisComputer: false,
      }
    );
  }

  polled(session: string, state: RemoteStateSnapshot | undefined, by: Asker): Relay {
    const [before, now] = [this.of(session), this.#now()];
    const cameAt = this.state(session) ? before.cameAt : now;
    const relay = { ...before, state: state ?? before.state, polledAt: now, cameAt, isThisComputer: by.isThisComputer };
    this.#relays.set(session, relay, by);
    return relay;
  }

  /** What the computer shows after a command, between two polls. */
  changed(session: string, state: RemoteStateSnapshot, by: Asker): void {
    if (this.#relays.get(session)) this.polled(session, state, by);
  }

  /** What the computer shows; nothing while it is away. */
  state(session: string): RemoteStateSnapshot | undefined {
    const { state, polledAt } = this.of(session);
    return this.#now() < polledAt + AWAY_AFTER_MS ? state : undefined;
  }

  /** Whether its computer came when the other one's had gone: of two that are open at once, one may just be silent. */
  hasFollowed(session: string, before: string): boolean {
    const isAlone = this.state(session) !== undefined && this.state(before) === undefined;
    return isAlone && this.of(session).cameAt > this.of(before).polledAt;
  }

  /** Only the desktop program saves files, and it runs where its service does. */
  takesUploads(session: string): boolean {
    return this.of(session).isThisComputer && this.state(session)?.queues?.uploadsEnabled === true;
  }

  close(session: string): void {
    this.#relays.delete(session);
  }
}
