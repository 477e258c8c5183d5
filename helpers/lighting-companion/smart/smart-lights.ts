/*
 * Joins three kinds of smart light, local lamps, Geeni bulbs and a Hue bridge, behind one table of
 * orders and one status. An order's path picks the method, which gets the fields of the request
 * and checks them itself. Each kind keeps its own lamps and connections, so an order to one leaves
 * the others alone.
 */
import type { SmartLightsStatus } from '../../../app/shared/lighting/smart-lights.ts';
import type { Loose } from '../../../app/shared/record.ts';
import { HueSession } from './hue/hue-session.ts';
import { LocalLights } from './local/local-lights.ts';
import { type CloudOrigins, tuyaCloud } from './tuya/cloud.ts';
import { GeeniLights } from './tuya/geeni-lights.ts';

export type SmartLightsOptions = {
  /** No lamp is looked for or spoken to. */
  readonly simulation: boolean;
  /**
   * Hue stays unavailable unless this is set.
   */
  readonly hueHardware?: boolean;
  /** In place of Tuya's own. */
  readonly cloud?: CloudOrigins;
};

/** Lamps without DMX. They share nothing with the engine and its outputs, and their status asks no lamp. */
export class SmartLights {
  readonly #local: LocalLights;
  readonly #geeni: GeeniLights;
  readonly #hue: HueSession;

  /**
   * The table is built before the constructor's body has set the three parts. Each entry is
   * therefore a function that looks its part up when called; a method taken from `this.#local`
   * here would fail on undefined. Some orders return a promise and others a plain value, so a
   * caller should await the result.
   */
  readonly orders: Readonly<Record<string, (fields: Loose) => unknown>> = {
    '/smart/discover': () => this.#local.discover(),
    '/smart/connect': (wish) => this.#local.connect(wish),
    '/smart/apply': (wish) => this.#local.apply(wish),
    '/smart/disconnect': (wish) => this.#local.disconnect(wish),

    '/geeni/discover': () => this.#geeni.discover(),
    '/geeni/import-cloud': (wish) => this.#geeni.importFromCloud(wish),
    '/geeni/connect-imported': (wish) => this.#geeni.connectImported(wish),
    '/geeni/connect': (wish) => this.#geeni.connect(wish),
    '/geeni/arm': (wish) => this.#geeni.arm(wish),
    '/geeni/disarm': () => this.#geeni.disarm(),
    '/geeni/apply': (wish) => this.#geeni.apply(wish),
    '/geeni/disconnect': (wish) => this.#geeni.disconnect(wish),

    '/hue/inspect': (wish) => this.#hue.inspect(wish),
    '/hue/trust': (wish) => this.#hue.trust(wish),
    '/hue/pair': (wish) => this.#hue.pair(wish),
    '/hue/refresh': () => this.#hue.refresh(),
    '/hue/arm': (wish) => this.#hue.arm(wish),
    '/hue/disarm': () => this.#hue.disarm(),
    '/hue/recall': (wish) => this.#hue.recall(wish),
    '/hue/blackout': (wish) => this.#hue.blackout(wish),
    '/hue/disconnect': () => this.#hue.disconnect(),
  };

  constructor({ simulation, hueHardware = false, cloud = tuyaCloud }: SmartLightsOptions) {
    this.#local = new LocalLights(!simulation);
    this.#geeni = new GeeniLights(!simulation, cloud);
    // A simulation wins over `hueHardware`: with both set, Hue is unavailable.
    this.#hue = new HueSession(hueHardware && !simulation);
  }

  status(): SmartLightsStatus {
    return { localSmart: this.#local.status(), geeni: this.#geeni.status(), hue: this.#hue.status() };
  }

  /** Forgets every lamp and key. The lamps stay as they are: they are the room's light. */
  release(): void {
    // Without a key this removes all the local lamps and aborts orders under way, but sends no
    // lamp a command.
    this.#local.disconnect();
    this.#geeni.disconnect();
    this.#hue.disconnect();
  }
}
