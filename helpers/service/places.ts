import { type Asker, HttpRefusal } from './requests.ts';

const PLACES_OF_OTHER_DEVICES = 8;

/**
 * What the service holds in memory for consoles. Anybody on the network can make accounts, so a limit for each account
 * would bound nothing: other devices share a few places, and never take one of this computer's.
 */
export class Places<T> {
  readonly #isAbandoned: (value: T) => boolean;
  readonly #taken = new Map<string, { readonly value: T; readonly by: Asker }>();

  constructor(isAbandoned: (value: T) => boolean) {
    this.#isAbandoned = isAbandoned;
  }

  get isAnyInUse(): boolean {
    return [...this.#taken.values()].some(({ value }) => !this.#isAbandoned(value));
  }

  get(key: string): T | undefined {
    return this.#taken.get(key)?.value;
  }

  some(isIt: (value: T) => boolean): boolean {
    return [...this.#taken.values()].some(({ value }) => isIt(value));
  }

  isHeldByOtherDevice(key: string): boolean {
    return this.#taken.get(key)?.by.isThisComputer === false;
  }

  set(key: string, value: T, by: Asker): void {
    if (!by.isThisComputer && this.#taken.get(key)?.by.device !== by.device) this.#makeRoom(by.device);
    this.#taken.set(key, { value, by });
  }

  delete(key: string): void {
    this.#taken.delete(key);
  }

  forgetAbandoned(): void {
    for (const [key, { value }] of this.#taken) if (this.#isAbandoned(value)) this.delete(key);
  }

  /** The device that holds most gives up its oldest, but none its only one for another's sake. */
  #makeRoom(newcomer: string): void {
    const shared = [...this.#taken].filter(([, { by }]) => !by.isThisComputer);
    if (shared.length < PLACES_OF_OTHER_DEVICES) return;
    const holders = [...shared.map(([, { by }]) => by.device), newcomer];
    const [greediest] = shared
      .map(([key, { by }]) => ({ key, held: holders.filter((device) => device === by.device).length }))
      .sort((one, other) => other.held - one.held);
    if (!greediest || greediest.held < 2) throw new HttpRefusal(429, 'Too many consoles use this computer’s service.');
    this.delete(greediest.key);
  }
}
