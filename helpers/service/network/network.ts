import type { NetworkReach } from '../../../app/shared/network-reach.ts';
import { addressInBuilding, addressOf, isLoopback } from './addresses.ts';
import type { HttpsListener } from './https-listener.ts';

/** What other devices come for, without an account. */
export type Visit = 'remote' | 'guests';

export type NetworkOptions = {
  /** With it the whole service is open to the building, from its start. */
  readonly networkAddress: string;
  /** Where callers from outside find it. */
  readonly guestAddress: string;
};

/** A console that has gone says no goodbye. */
const LOOK_MS = 30_000;

/** Keeps the https listener open for as long as somebody needs it, and knows what links must name. */
export class Network {
  readonly #listener: HttpsListener;
  readonly #ownName: string | undefined;
  readonly #forGuests: URL | undefined;
  readonly #needs = new Map<Visit, () => boolean>();
  readonly #looking = setInterval(() => void this.follow(), LOOK_MS).unref();
  #following = Promise.resolve<string | undefined>(undefined);
  #isClosed = false;

  constructor({ networkAddress, guestAddress }: NetworkOptions, listener: HttpsListener) {
    this.#listener = listener;
    this.#ownName = addressOf(networkAddress)?.hostname;
    this.#forGuests = addressOf(guestAddress);
  }

  /** Accounts and the console too, not only the visits that are expected. */
  get isWhollyOpen(): boolean {
    return this.#ownName !== undefined;
  }

  /** For devices in the building. */
  get origin(): string {
    return `https://${this.#hostname}:${this.#listener.port}`;
  }

  expectWhile(visit: Visit, isExpected: () => boolean): void {
    this.#needs.set(visit, isExpected);
  }

  expects(visit: Visit): boolean {
    return this.#needs.get(visit)?.() ?? false;
  }

  /** Opens or closes the listener, as it is needed now. Gives the reason why it couldn't. */
  follow(): Promise<string | undefined> {
    this.#following = this.#following.then(() => this.#follow().catch(({ message }: Error) => message));
    return this.#following;
  }

  async reach(visit: Visit): Promise<NetworkReach> {
    const problem = await this.follow();
    const origin = (visit === 'guests' && this.#guestOrigin) || this.origin;
    const isOffline = isLoopback(new URL(origin).hostname);
    return { origin, isOffline, isSelfSigned: this.#listener.isSelfSigned, problem };
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    clearInterval(this.#looking);
    await this.follow();
  }

  get #hostname(): string {
    return this.#ownName ?? addressInBuilding() ?? '127.0.0.1';
  }

  get #guestOrigin(): string | undefined {
    return this.#forGuests && `https://${this.#forGuests.host}`;
  }

  async #follow(): Promise<undefined> {
    const isNeeded = this.isWhollyOpen || [...this.#needs.values()].some((isExpected) => isExpected());
    if (this.#isClosed || !isNeeded) return void this.#listener.close();
    const names = [this.#hostname, ...(this.#forGuests ? [this.#forGuests.hostname] : [])];
    // An address of the newer family stands in brackets only in a link.
    await this.#listener.open(names.map((name) => name.replace(/^\[|\]$/g, '')));
  }
}
