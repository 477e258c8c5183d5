import { Refusal } from '../../app/shared/refusal.ts';

/** Six status reads that didn't come. */
export const SILENCE_MS = 2500;
const REMEMBERED = 32;

/** One console at a time owns the lights: the first that asks, until it leaves or falls silent. */
export class Lease {
  readonly #ended: (stayLit: boolean) => void;
  #owner: string | undefined;
  #silence: NodeJS.Timeout | undefined;
  /** A request that was under way when its console left must not take the lights again. */
  #departed: readonly string[] = [];

  /** `ended` hears whether the owner may be back in a moment: it said so, or went without a word. */
  constructor(ended: (stayLit: boolean) => void) {
    this.#ended = ended;
  }

  /** Why this client can't have it; nothing when it has it. */
  claim(client: string): Refusal | undefined {
    if (this.#departed.includes(client))
      return new Refusal('The companion has let this console go. Click Reconnect companion.');
    this.#owner ??= client;
    if (this.#owner !== client) return new Refusal('Another lighting console owns this companion.', 'lights-taken');
    clearTimeout(this.#silence);
    this.#silence = setTimeout(() => this.leave(client, true), SILENCE_MS).unref();
    return undefined;
  }

  leave(client: string, stayLit = false): void {
    this.#departed = [client, ...this.#departed.filter((one) => one !== client)].slice(0, REMEMBERED);
    if (this.#owner !== client) return;
    clearTimeout(this.#silence);
    this.#owner = undefined;
    this.#ended(stayLit);
  }
}
