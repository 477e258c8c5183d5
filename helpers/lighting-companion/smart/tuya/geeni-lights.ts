/*
 * Keeps a set of Tuya bulbs connected and sends looks to them. A key reaches `connect` straight
 * from the caller, or by way of `discover`, `importFromCloud` and `connectImported`, in that
 * order, because each of these looks up what the one before it stored. Importing and connecting
 * are refused while output is armed, and `apply` is refused until it is. One session's signal
 * covers discovery, import and connection and another's covers sending, so disarming ends only the
 * session that looks are sent under.
 */
import { isOneOf } from '../../../../app/shared/check.ts';
import {
  type GeeniLight,
  type GeeniStatus,
  isGeeniLightState,
  MOST_SMART_LIGHTS,
  type TuyaAnnouncement,
  tuyaProfiles,
  tuyaProtocols,
  tuyaRegions,
} from '../../../../app/shared/lighting/smart-lights.ts';
import { isLabel, isList, isSafeId } from '../../../../app/shared/lighting/values.ts';
import { asRecord, type Loose } from '../../../../app/shared/record.ts';
import { refuseUnless } from '../../../../app/shared/refusal.ts';
import { checkedAddress, checkedLabels } from '../lan.ts';
import { Session } from '../session.ts';
import { hearAnnouncements } from './announcements.ts';
import { Bulb } from './bulb.ts';
import { type CloudOrigins, importDevice, isLocalKey } from './cloud.ts';

type Light = Pick<GeeniLight, 'id' | 'name' | 'group' | 'ip'> & { readonly bulb: Bulb };
/**
 * Holds the key, so it must not go out whole: `status` picks only the id and the name from it.
 */
type Imported = TuyaAnnouncement & { readonly name: string; readonly key: string };

const DISARM_FIRST = 'Disable Geeni output before adding another light.';

/** Geeni and other Tuya bulbs. Their keys are in this memory and nowhere else. */
export class GeeniLights {
  readonly #available: boolean;
  readonly #cloud: CloudOrigins;
  readonly #session = new Session();
  readonly #output = new Session();
  readonly #lights = new Map<string, Light>();
  readonly #imported = new Map<string, Imported>();
  #discovered: readonly TuyaAnnouncement[] = [];
  #armed = false;

  constructor(available: boolean, cloud: CloudOrigins) {
    this.#available = available;
    this.#cloud = cloud;
  }

  status(): GeeniStatus {
    return {
      available: this.#available,
      cloudImportAvailable: this.#available,
      armed: this.#armed,
      lights: [...this.#lights.values()].map(({ bulb, ...light }) => ({ ...light, ...bulb.status() })),
      discovered: this.#discovered,
      imported: [...this.#imported.values()].map(({ id, name }) => ({ id, name })),
    };
  }

  async discover(): Promise<GeeniStatus> {
    this.#discovered = await hearAnnouncements(this.#begin());
    return this.status();
  }

  async importFromCloud({ id, region, clientId, secret }: Loose): Promise<GeeniStatus> {
    const signal = this.#begin();
    refuseUnless(!this.#armed, DISARM_FIRST);
    // Only a device from the latest discovery can be imported, and `discover` replaces that list
    // as a whole.
    const device = this.#discovered.find((one) => one.id === id);
    refuseUnless(device !== undefined, 'Find the device on the network first.');
    refuseUnless(isOneOf(tuyaRegions)(region), 'Choose the project’s data center.');
    refuseUnless(isSafeId(clientId) && isLabel(secret, 160), 'Enter the project’s Access ID and Access Secret.');
    const found = await importDevice({ origin: this.#cloud[region], clientId, secret }, device.id, signal);
    this.#imported.set(device.id, { ...device, ...found });
    return this.status();
  }

  connectImported(wish: Loose): Promise<GeeniStatus> {
    const device = typeof wish.id === 'string' ? this.#imported.get(wish.id) : undefined;
    refuseUnless(device !== undefined, 'Import the device first.');
    // The device may have a new address since its import, so the latest discovery comes first. The
    // imported address serves when that list no longer has the device.
    const { ip } = this.#discovered.find(({ id }) => id === device.id) ?? device;
    // The address and the key stand after `wish`, so values of the same name from the caller can't
    // replace them.
    return this.connect({ ...wish, ip, localKey: device.key });
  }

  async connect(wish: Loose): Promise<GeeniStatus> {
    const signal = this.#begin();
    const { id, localKey: key, version, profile } = wish;
    refuseUnless(!this.#armed, DISARM_FIRST);
    refuseUnless(isSafeId(id), 'That is no device ID.');
    const [ip, { name, group }] = [checkedAddress(wish.ip), checkedLabels(wish)];
    refuseUnless(isLocalKey(key), 'The local key must contain exactly 16 characters.');
    refuseUnless(isOneOf(tuyaProtocols)(version) && isOneOf(tuyaProfiles)(profile), 'Choose a protocol and a profile.');
    // An id that is already here is a replacement and takes no new place. With 128 lights,
    // connecting one of them again passes, and a new one is refused.
    refuseUnless(this.#lights.has(id) || this.#lights.size < MOST_SMART_LIGHTS, 'There can be at most 128 lights.');

    // A bulb takes one connection at a time.
    this.#lights.get(id)?.bulb.close();
    const bulb = await Bulb.open({ id, ip, key, version }, profile, signal);
    // Two calls for the same id can both be waiting for `Bulb.open`. The later one closes the bulb
    // that the earlier one stored, which would otherwise stay open with nothing pointing to it.
    this.#lights.get(id)?.bulb.close();
    // A blank name falls back to the one from the cloud import, and then to a general one.
    const shown = name.trim() ? name : (this.#imported.get(id)?.name ?? 'Tuya light');
    this.#lights.set(id, { id, name: shown, group, ip, bulb });
    return this.status();
  }

  arm({ confirm }: Loose): GeeniStatus {
    refuseUnless(confirm === true, 'Enabling Geeni output must be confirmed.');
    refuseUnless(this.#lights.size > 0, 'Connect a light first.');
    this.#armed = true;
    return this.status();
  }

  /** Never fails: the recall of a snapshot depends on it. */
  disarm(): GeeniStatus {
    this.#armed = false;
    this.#output.end();
    return this.status();
  }

  /** To all at once. Lights that aren't connected are passed over. */
  async apply({ states }: Loose): Promise<GeeniStatus> {
    refuseUnless(this.#armed, 'Enable Geeni output first.');
    refuseUnless(isList(states, MOST_SMART_LIGHTS), 'Invalid Geeni look');
    // The whole list is checked before anything is sent, so one invalid entry refuses the look for
    // all lights. When an id comes twice, its last state counts.
    const wishes = new Map(
      states.map(asRecord).map(({ id, state }) => {
        refuseUnless(isSafeId(id) && isGeeniLightState(state), 'Invalid Geeni light state');
        return [id, state];
      }),
    );
    // A failed send becomes the light's name instead of a rejection, so one silent bulb doesn't
    // end the wait for the others. If the second of two fails, the results are [] and ['Left'],
    // which flatten to ['Left'].
    const sent = [...wishes].flatMap(([id, state]) => {
      const light = this.#lights.get(id);
      if (!light?.bulb.status().connected) return [];
      return light.bulb.apply(state, this.#output.signal).then(
        () => [],
        () => [light.name],
      );
    });
    refuseUnless(sent.length > 0, 'None of these lights is connected.');
    const silent = (await Promise.all(sent)).flat();
    refuseUnless(silent.length === 0, `No answer from ${silent.join(', ')}.`);
    return this.status();
  }

  /** Forgets its key too. Without an id, all of them. */
  disconnect({ id }: Loose = {}): GeeniStatus {
    if (id === undefined) {
      this.#session.end();
      this.#discovered = [];
    }
    // An imported device may never have been connected, so the keys of both maps are needed. An id
    // in both comes up twice, and the second pass finds nothing left to do.
    for (const one of id === undefined ? [...this.#lights.keys(), ...this.#imported.keys()] : [String(id)]) {
      this.#lights.get(one)?.bulb.close();
      this.#lights.delete(one);
      this.#imported.delete(one);
    }
    // Output never stays armed without a light, as `arm` also demands one. This also lets the next
    // light be added without a separate disarm.
    return this.#lights.size === 0 ? this.disarm() : this.status();
  }

  #begin(): AbortSignal {
    refuseUnless(this.#available, 'This companion runs as a simulation and sends nothing');
    return this.#session.signal;
  }
}
