import { isOneOf } from '../../../shared/check.ts';
import { keep } from '../../../shared/keep.ts';
import type { CompanionStatus, UsbDmxDevice, UsbDriverId } from '../../../shared/lighting/companion-status.ts';
import { messageOf, refusalCodeOf, refuseUnless } from '../../../shared/refusal.ts';
import { Alarm, wait } from '../../../shared/waiting.ts';
import { findHelper } from '../../shell/engine/find-helper.ts';
import { Turns } from '../../shell/engine/turns.ts';
import type { Services } from '../../shell/services.ts';
import { Signal } from '../../shell/signal.ts';
import {
  type CompanionPairing,
  clearPairingSession,
  readPairingSession,
  savePairingSession,
} from '../model/pairing.ts';
import { oscKey } from '../model/storage-keys.ts';
import { removeUsbPatch, saveUsbPatch } from '../model/usb-patches.ts';
import { CompanionArmController } from './companion/arm-controller.ts';
import { CompanionClient } from './companion/companion-client.ts';
import { describeCompanionError } from './companion/companion-errors.ts';
import { discoverCompanion } from './companion/discovery.ts';
import { restoreUsbPatches } from './companion/restore-usb-patches.ts';

type LinkState = {
  /** Once it is paired. */
  readonly client: CompanionClient | undefined;
  /** For MIDI / Connections. */
  readonly message: string;
  /** A search or a pairing is under way. */
  readonly busy: boolean;
};

export type LinkNews =
  /** Output is off then, whatever it was before. `usb`: how it went with the saved interfaces. */
  | { readonly type: 'companion-paired'; readonly usb: string }
  | { readonly type: 'pairing-failed' }
  /** Another pairing begins, or the operator has sent the companion away. */
  | { readonly type: 'companion-left' }
  | { readonly type: 'companion-lost' }
  | { readonly type: 'companion-refuses' | 'command-refused'; readonly text: string };

/** What it takes to hear OSC as the operator has chosen. */
export const oscOrders = {
  off: { enabled: false, apply: false },
  monitor: { enabled: true, apply: false },
  obey: { enabled: true, apply: true, confirm: true },
} as const;
export type OscChoice = keyof typeof oscOrders;
const isOscChoice = isOneOf(['off', 'monitor', 'obey'] satisfies OscChoice[]);

/** The companion starts beside the page, and on a busy morning long after it. */
const FIRST_SEARCHES = 30;
const SEARCH_PAUSE_MS = 1000;
/** A page that was reloaded may find the lease of its former self. */
const CONNECT_ATTEMPTS = 4;
const CONNECT_PAUSE_MS = 1000;

const REMEMBERED =
  'Connected. This computer remembers pairing and USB patches. Output turns on automatically when your interface and show are ready, unless you choose Output Off.';
const NOT_REMEMBERED = 'Paired for this page only. Browser session storage is unavailable; import again after refresh.';

/** Finds the companion, pairs with it, and keeps the one client and its arm controller. It only tells what happens. */
export class CompanionLink {
  readonly news = new Signal<LinkNews | undefined>(undefined);
  readonly state = new Signal<LinkState>({ client: undefined, message: '', busy: false });
  readonly status = new Signal<CompanionStatus | undefined>(undefined);
  readonly #services: Services;
  readonly #account: string;
  readonly #pairings = new Turns();
  #pending: CompanionClient | undefined;
  #arming: CompanionArmController | undefined;
  #userDisconnected = false;
  #wanted = false;
  #searchesLeft = FIRST_SEARCHES;
  readonly #nextSearch = new Alarm();

  constructor(services: Services, account: string) {
    this.#services = services;
    this.#account = account;
  }

  /** Looks for the companion, unless there is one, a search is under way, or the operator has sent it away. */
  async connectCompanion(): Promise<void> {
    const { client, busy } = this.state.get();
    if (client || busy || this.#userDisconnected) return;
    const isCurrent = this.#pairings.watch();
    this.#nextSearch.stop();
    this.state.change({ busy: true, message: 'Finding local DMX interfaces…' });
    try {
      const door = await findHelper(this.#services.fetch, 'lighting');
      const pairing = await discoverCompanion(this.#savedPairing(), door, this.#services.fetch);
      if (isCurrent()) await this.pair(pairing);
    } catch (problem) {
      if (isCurrent()) this.#failed(problem);
    }
  }

  readonly pair = async (pairing: CompanionPairing): Promise<void> => {
    this.#userDisconnected = false;
    if (this.state.get().client) this.#tell({ type: 'companion-left' });
    this.drop();
    const isCurrent = this.#pairings.watch();
    this.state.change({ busy: true, message: 'Connecting to local lighting companion…' });
    const client = new CompanionClient(
      pairing,
      (status) => isCurrent() && this.#hear(status),
      (loss) => isCurrent() && this.#lose(loss),
    );
    this.#pending = client;
    try {
      await connectPatiently(client, isCurrent);
      await client.request('/disarm', this.#wanted ? { stayLit: true } : {});
      const usb = await restoreUsbPatches(client, this.#services.storage, this.#account).then(
        (restored) => (restored ? ' / saved USB interface reconnected' : ''),
        (problem) => ` / ${messageOf(problem, 'USB reconnect failed')}`,
      );
      await this.#restoreOsc(client);
      const status = await client.readStatus();
      refuseUnless(!status.armed, 'Companion did not confirm disarmed output; reconnect before continuing');
      if (!isCurrent()) return;
      this.#adopt(client, status);
      this.#tell({ type: 'companion-paired', usb });
      const message = await savePairingSession(this.#services.storage, this.#account, pairing).then(
        () => REMEMBERED,
        () => NOT_REMEMBERED,
      );
      if (isCurrent()) this.state.change({ message });
    } catch (problem) {
      client.disconnect(true);
      if (!isCurrent()) return;
      this.drop();
      this.#failed(problem);
      this.#tell({ type: 'pairing-failed' });
    }
  };

  /** The operator's: the pairing is forgotten, and nothing is looked for until `reconnect`. */
  readonly disconnect = (): void => {
    this.#userDisconnected = true;
    clearPairingSession(this.#services.storage, this.#account).catch(() => {});
    this.#tell({ type: 'companion-left' });
    this.drop();
    this.state.change({ message: 'Companion disconnected and saved tab pairing forgotten.' });
  };

  readonly reconnect = (): void => {
    this.#userDisconnected = false;
    void this.connectCompanion();
  };

  /** By the operator, who then expects no light. */
  get isSentAway(): boolean {
    return this.#userDisconnected;
  }

  /** Why output waits for Output Off and On. */
  get armRefusal(): string | undefined {
    return this.#arming?.refusal;
  }

  /** Output that is no longer wanted ends at once. */
  setWanted(wanted: boolean): void {
    this.#wanted = wanted;
    this.#arming?.setWanted(wanted);
  }

  /** For the next pairing. */
  rememberUsbPatch(
    device: UsbDmxDevice,
    universe: number,
    driver: UsbDriverId | undefined,
    devices: readonly UsbDmxDevice[],
  ): Promise<void> {
    return saveUsbPatch(this.#services.storage, this.#account, device, universe, driver, devices);
  }

  forgetUsbPatch(universe: number | undefined, devices: readonly UsbDmxDevice[]): Promise<void> {
    return removeUsbPatch(this.#services.storage, this.#account, universe, devices);
  }

  /** The companion closes its inputs with each console. */
  rememberOsc(choice: OscChoice): Promise<void> {
    return this.#services.storage.set(oscKey(this.#account), choice);
  }

  /** Arms when all is ready. */
  tick(ready: boolean): void {
    this.#arming?.tick(ready, this.status.get()?.armed ?? false);
  }

  /** Behind an `/arm` that may be on its way. */
  disarm(): void {
    this.#arming?.off();
  }

  /** Ends what is paired or pairing. The companion goes dark at once, or with `stayLit` when no console comes back. */
  drop(stayLit = false): void {
    this.#pairings.take();
    this.#nextSearch.stop();
    this.#arming?.stop();
    this.#pending?.disconnect(stayLit);
    this.state.get().client?.disconnect(stayLit);
    this.#arming = this.#pending = undefined;
    this.state.change({ client: undefined, busy: false });
    this.status.set(undefined);
  }

  /** Whether the port could be opened, the status tells. */
  async #restoreOsc(client: CompanionClient): Promise<void> {
    const choice = this.#services.storage.get(oscKey(this.#account));
    if (isOscChoice(choice)) await client.request('/osc', oscOrders[choice]).catch(() => {});
  }

  #savedPairing(): CompanionPairing | undefined {
    try {
      return readPairingSession(this.#services.storage, this.#account);
    } catch {
      return undefined;
    }
  }

  #adopt(client: CompanionClient, status: CompanionStatus): void {
    this.#pending = undefined;
    this.#searchesLeft = 0;
    this.#arming = new CompanionArmController(client, (text) => this.#tell({ type: 'companion-refuses', text }));
    this.#arming.setWanted(this.#wanted);
    this.status.set(status);
    this.state.change({ client, busy: false });
  }

  #hear(status: CompanionStatus): void {
    const before = this.status.get();
    // Always another object, also when nothing in it is: every status is a moment to start or to arm.
    this.status.set({ ...keep(before ?? status, status) });
    // Said once: it stands in the next statuses too, and would wipe away what was said since.
    const known = [before?.error, before?.refused];
    const anew = status.refusals !== before?.refusals && status.refused;
    const text = anew || [status.refused, status.error].find((one) => one && !known.includes(one));
    if (text) this.#tell({ type: text === status.refused ? 'command-refused' : 'companion-refuses', text });
  }

  /** Nobody may be looking at the lights' tab: the companion is looked for at once, until it is back. */
  #lose(loss: string): void {
    this.#tell({ type: 'companion-lost' });
    this.drop(true);
    this.state.change({ message: loss });
    this.#searchesLeft = Number.POSITIVE_INFINITY;
    this.#searchSoon();
  }

  #failed(problem: unknown): void {
    this.state.change({ busy: false, message: describeCompanionError(problem) });
    this.#searchesLeft -= 1;
    if (this.#searchesLeft > 0) this.#searchSoon();
  }

  #searchSoon(): void {
    this.#nextSearch.set(SEARCH_PAUSE_MS, () => void this.connectCompanion());
  }

  #tell(news: LinkNews): void {
    this.news.set(news);
  }
}

async function connectPatiently(client: CompanionClient, isWanted: () => boolean): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await client.connect();
    } catch (problem) {
      if (attempt === CONNECT_ATTEMPTS || refusalCodeOf(problem) !== 'lights-taken') throw problem;
      await wait(CONNECT_PAUSE_MS);
      if (!isWanted()) throw problem;
    }
  }
}
