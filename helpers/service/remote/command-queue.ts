import { randomUUID } from 'node:crypto';
import {
  COMMAND_EXPIRED,
  COMMAND_LIFETIME_MS,
  COMMAND_UNKNOWN,
  type PendingRemoteCommand,
  type PhoneResult,
} from '../../../app/shared/remote-relay.ts';
import { HttpRefusal } from '../requests.ts';

/** A command may take this long on the computer: it may wait for a Bible service. */
const ANSWER_MS = 60_000;
const REMEMBERED_MS = 2 * ANSWER_MS;
const MOST_WAITING = 64;
/** Of all phones. Five faders that never rest stay below it. */
const MOST_REMEMBERED = 10_000;

type Entry = {
  readonly id: string;
  readonly device: string;
  /** The phone's own name for it. */
  readonly requestId: string;
  readonly command: string;
  readonly expiresAt: number;
  isHandedOut: boolean;
  answer?: Omit<PhoneResult, 'id'>;
};

/**
 * The commands of one session, each handed to the computer once. A phone may send a request again, as often as its
 * network makes it. Every request carries the ticket of the phone's last poll, which names this queue and a time: so a
 * request that is too old to be remembered here, or older than a restart, is too old to be run.
 */
export class CommandQueue {
  readonly #name = randomUUID();
  readonly #now: () => number;
  #entries: Entry[] = [];

  constructor(now: () => number) {
    this.#now = now;
  }

  ticket(): string {
    return `${this.#name}.${this.#now()}`;
  }

  add(device: string, requestId: string, ticket: string, command: string): void {
    const own = this.#of(device);
    const known = own.find((entry) => entry.requestId === requestId);
    if (known?.command === command) return;
    if (known) throw new HttpRefusal(409, 'Request ID already used for a different action');
    const [name, issuedAt] = ticket.split('.');
    if (name !== this.#name) throw new HttpRefusal(409, COMMAND_UNKNOWN);
    const age = this.#now() - Number(issuedAt);
    if (!(age >= 0 && age < COMMAND_LIFETIME_MS)) throw new HttpRefusal(409, COMMAND_EXPIRED);
    const waiting = own.filter((entry) => this.#isWaiting(entry));
    if (waiting.length >= MOST_WAITING || this.#entries.length >= MOST_REMEMBERED) {
      throw new HttpRefusal(429, 'Too many pending actions');
    }
    const expiresAt = Number(issuedAt) + COMMAND_LIFETIME_MS;
    this.#entries.push({ id: randomUUID(), device, requestId, command, expiresAt, isHandedOut: false });
  }

  /** Never again, even if this answer is lost: a missed cue is put right by a second press, a doubled one isn't. */
  handOut(): readonly PendingRemoteCommand[] {
    const due = this.#entries.filter((entry) => this.#isWaiting(entry));
    for (const entry of due) entry.isHandedOut = true;
    return due.map(({ id, device, command, expiresAt }) => ({
      id,
      device_id: device,
      command,
      remainingMs: expiresAt - this.#now(),
    }));
  }

  /** The first answer stands. */
  acknowledge({ id, ...answer }: PhoneResult): void {
    const entry = this.#entries.find((one) => one.id === id && one.isHandedOut);
    if (entry) entry.answer ??= answer;
  }

  /** By the phone's request ids. What is still under way has none yet. */
  results(device: string): readonly PhoneResult[] {
    return this.#of(device).flatMap(({ requestId: id, answer, isHandedOut, expiresAt }) => {
      if (answer) return { id, ...answer };
      if (this.#now() < expiresAt + (isHandedOut ? ANSWER_MS : 0)) return [];
      return { id, ok: false, message: isHandedOut ? COMMAND_UNKNOWN : COMMAND_EXPIRED };
    });
  }

  forget(device: string): void {
    this.#entries = this.#entries.filter((entry) => entry.device !== device);
  }

  #isWaiting({ isHandedOut, expiresAt }: Entry): boolean {
    return !isHandedOut && this.#now() < expiresAt;
  }

  #of(device: string): readonly Entry[] {
    this.#entries = this.#entries.filter(({ expiresAt }) => this.#now() < expiresAt + REMEMBERED_MS);
    return this.#entries.filter((entry) => entry.device === device);
  }
}
