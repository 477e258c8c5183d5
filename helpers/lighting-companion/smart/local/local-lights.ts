/*
 * Keeps the list of connected LIFX and WLED lamps and passes orders on to the driver of each
 * provider. Each order first takes the signal of the present session, then checks the wish, and
 * only then speaks to a lamp under a deadline. What the lamp reports goes into the list, and the
 * answer is the whole status. Disconnecting without a key ends the session, which aborts whatever
 * still runs under its signal.
 */
import {
  type FoundSmartLight,
  isLocalLightId,
  isLocalProvider,
  isLocalSmartState,
  type LocalProvider,
  type LocalSmartLight,
  type LocalSmartStatus,
  localLightKey,
  localProviders,
  MOST_SMART_LIGHTS,
} from '../../../../app/shared/lighting/smart-lights.ts';
import type { Loose } from '../../../../app/shared/record.ts';
import { Refusal, refuseUnless } from '../../../../app/shared/refusal.ts';
import { withDeadline } from '../deadline.ts';
import { checkedAddress, checkedLabels } from '../lan.ts';
import { Session } from '../session.ts';
import type { Driver } from './driver.ts';
import { lifx } from './lifx.ts';
import { wled } from './wled.ts';

const drivers: Readonly<Record<LocalProvider, Driver>> = { lifx, wled };

/**
 * The limit for a driver's whole exchange, not for each request in it: checking a WLED lamp's id
 * and commanding it share these five seconds.
 */
const ANSWER_MS = 5000;

/** LIFX and WLED lamps. They need no key and have no arm state: each apply is one confirmed command. */
export class LocalLights {
  readonly #available: boolean;
  readonly #session = new Session();
  /**
   * Entries are replaced and never altered in place. `#change` relies on that when it compares
   * objects.
   */
  readonly #lights = new Map<string, LocalSmartLight>();
  #discovered: readonly FoundSmartLight[] = [];

  constructor(available: boolean) {
    this.#available = available;
  }

  status(): LocalSmartStatus {
    return { available: this.#available, lights: [...this.#lights.values()], discovered: this.#discovered };
  }

  async discover(): Promise<LocalSmartStatus> {
    const signal = this.#begin();
    // An empty name is left out of the result instead of being listed as an empty string.
    const searches = localProviders.map(async (provider) =>
      (await drivers[provider].find(signal)).map(({ name, ...lamp }) => ({ provider, ...lamp, ...(name && { name }) })),
    );
    // If one provider's search fails, the whole search does, and the earlier list stays.
    const found = await Promise.all(searches).catch(() => Promise.reject(new Refusal('The search did not finish.')));
    // After a disconnect, late results must not fill the list that it has just emptied.
    signal.throwIfAborted();
    // One lamp may answer at two addresses.
    this.#discovered = [...new Map(found.flat().map((lamp) => [localLightKey(lamp), lamp])).values()];
    return this.status();
  }

  async connect(wish: Loose): Promise<LocalSmartStatus> {
    const signal = this.#begin();
    const { provider, id: expected } = wish;
    refuseUnless(isLocalProvider(provider), 'Choose LIFX or WLED.');
    refuseUnless(expected === undefined || isLocalLightId(expected), 'That is no id of a light.');
    const [ip, { name, group }] = [checkedAddress(wish.ip), checkedLabels(wish)];
    const driver = drivers[provider];
    const lamp = await patiently(signal, (soon) => driver.read(ip, expected, soon));
    // The key is made of the id that the lamp gave, since the wish may have named none.
    const key = localLightKey({ provider, id: lamp.id });
    // A known lamp may be connected again even when the list is full. Nothing is awaited between
    // this check and the entry below, so two orders at once can't both take the last place.
    refuseUnless(this.#lights.has(key) || this.#lights.size < MOST_SMART_LIGHTS, 'There can be at most 128 lights.');

    // Whoever had this address before has lost it.
    for (const old of this.#lights.values())
      if (old.provider === provider && old.ip === ip) this.#lights.delete(old.key);
    this.#lights.set(key, {
      ...lamp,
      key,
      provider,
      name: name.trim() ? name : lamp.name || `${provider.toUpperCase()} light`,
      group,
      control: driver.control,
      connected: true,
      capabilities: { brightness: true },
    });
    return this.status();
  }

  async apply({ key, state, confirm }: Loose): Promise<LocalSmartStatus> {
    const signal = this.#begin();
    refuseUnless(confirm === true, 'A command to a light must be confirmed.');
    refuseUnless(isLocalSmartState(state), 'Invalid local-light state');
    const light = typeof key === 'string' ? this.#lights.get(key) : undefined;
    refuseUnless(light?.connected === true, 'Connect the light first.');
    try {
      // The new state is the one the driver returns, not the one wished for.
      this.#change(light, {
        state: await patiently(signal, (soon) => drivers[light.provider].apply(light, state, soon)),
      });
    } catch (problem) {
      // After any failure the lamp counts as offline, and further commands are refused until it is
      // connected again.
      this.#change(light, { connected: false });
      throw problem;
    }
    return this.status();
  }

  /** Without a key, all of them. */
  disconnect({ key }: Loose = {}): LocalSmartStatus {
    // Other work goes on. A command under way to this lamp may still finish, but `#change` then
    // finds no entry to update.
    if (key !== undefined) this.#lights.delete(String(key));
    else {
      this.#session.end();
      this.#lights.clear();
      this.#discovered = [];
    }
    return this.status();
  }

  #begin(): AbortSignal {
    refuseUnless(this.#available, 'This companion runs as a simulation and sends nothing');
    return this.#session.signal;
  }

  /** Unless it was removed or connected anew meanwhile. */
  #change(light: LocalSmartLight, change: Partial<LocalSmartLight>): void {
    if (this.#lights.get(light.key) === light) this.#lights.set(light.key, { ...light, ...change });
  }
}

/**
 * Refusals keep their own words. Other errors, such as a broken connection, become one plain
 * sentence for the operator.
 */
const patiently = <T>(signal: AbortSignal, work: (signal: AbortSignal) => Promise<T>): Promise<T> =>
  withDeadline(ANSWER_MS, signal, work).catch((problem) => {
    throw problem instanceof Refusal ? problem : new Refusal('The light did not answer.');
  });
