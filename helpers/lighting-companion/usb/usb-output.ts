import { isTextUpTo } from '../../../app/shared/check.ts';
import {
  firstUsbDriver,
  type UsbDmxDevice,
  type UsbDmxStatus,
  usbModel,
} from '../../../app/shared/lighting/companion-status.ts';
import type { Universes } from '../../../app/shared/lighting/dmx.ts';
import { UNIVERSES } from '../../../app/shared/lighting/show.ts';
import { findUsbDevice, isSameUsbDevice } from '../../../app/shared/lighting/usb-devices.ts';
import { isIntegerInRange } from '../../../app/shared/lighting/values.ts';
import type { Loose } from '../../../app/shared/record.ts';
import { Refusal, refuseUnless } from '../../../app/shared/refusal.ts';
import { within } from '../../../app/shared/waiting.ts';
import { LAST_FRAMES, slotsOf } from '../frames.ts';
import { isSerialDriverId, type SerialDriverId, serialDriverIds, serialDrivers } from './serial-drivers.ts';
import type { SerialPort, SerialPorts } from './serial-ports.ts';

/** A port that has stalled holds up neither a disarming nor the end of the program. */
const PATIENCE_MS = 500;

type Patch = {
  device: UsbDmxDevice;
  readonly driver: SerialDriverId;
  readonly universe: number;
  /** Absent while the interface is missing. */
  port?: SerialPort;
  /** Of one that is there, and can't be opened. */
  refusal?: string;
  sent: number;
  underWay?: Promise<void>;
  opening?: Promise<void>;
};

/** Why a port can't be opened, by the system's words for it, and what helps. */
const helpFor: readonly (readonly [RegExp, string])[] = [
  [/lock port|busy|access denied/i, 'another program uses it'],
  // Linux gives serial ports to the members of a group, and a login keeps the groups that it began with.
  [/permission denied/i, 'add your user to the group dialout, then log in again'],
];

function refusalOf({ message }: Error): string {
  const [, help = message.replace(/^Error:? /, '')] = helpFor.find(([words]) => words.test(message)) ?? [];
  return `can’t be opened: ${help}`;
}

const close = (port: SerialPort) =>
  within(
    PATIENCE_MS,
    port.close().catch(() => {}),
  );

/** As the console remembers it. */
function awaitedDevice(path: unknown, { serialNumber = '', vendorId, productId }: Loose): UsbDmxDevice {
  const isId = isTextUpTo(160);
  refuseUnless(
    isId(path) && isId(serialNumber) && isId(vendorId) && isId(productId),
    'That USB interface can’t be recognised.',
  );
  return { path, manufacturer: '', serialNumber, vendorId, productId };
}

/** The USB interfaces that are patched, each to one universe. */
export class UsbOutput {
  readonly #serial: SerialPorts | undefined;
  readonly #hardwareAllowed: boolean;
  #patches: readonly Patch[] = [];
  #discoveryWarning: string | undefined;
  #mending: Promise<void> | undefined;
  /** With what output has ended, until it goes on. */
  #last: Universes | undefined;

  constructor(serial: SerialPorts | undefined, hardwareAllowed: boolean) {
    this.#serial = serial;
    this.#hardwareAllowed = hardwareAllowed;
  }

  get isUsable(): boolean {
    return this.#patches.some(({ port }) => port);
  }

  /** Those whose interface is missing. */
  get faults(): readonly string[] {
    return this.#patches
      .filter(({ port }) => !port)
      .map(
        ({ universe, refusal = 'is gone: plug it in again' }) => `The USB interface of Universe ${universe} ${refusal}`,
      );
  }

  status(armed: boolean): UsbDmxStatus {
    const patches = this.#patches.map(({ device, driver, universe, sent, port }) => {
      const state = port ? (armed ? 'armed' : 'ready') : 'missing';
      return { path: device.path, device, driver, universe, adapter: { state, sent } };
    });
    const [first] = patches;
    return {
      available: this.#serial !== undefined,
      hardwareAllowed: this.#hardwareAllowed,
      drivers: serialDriverIds.map((id) => {
        const { name, description } = serialDrivers[id];
        return { id, name, description };
      }),
      patches,
      ...(first && { adapter: first.adapter, device: first.device, universe: first.universe }),
      waitsForDevices: true,
      discoveryWarning: this.#discoveryWarning,
    };
  }

  /** Built-in ports have no vendor id. Which protocol a device speaks, its ids don't tell. */
  async devices(): Promise<UsbDmxDevice[]> {
    const ports = await this.#serial?.list().catch(() => null);
    this.#discoveryWarning =
      ports === null ? 'USB interfaces can’t be listed. On Linux that needs udevadm.' : undefined;
    return (ports ?? []).flatMap(({ path, manufacturer = '', serialNumber = '', vendorId, productId = '' }) =>
      vendorId ? [{ path, manufacturer, serialNumber, vendorId, productId, drivers: serialDriverIds }] : [],
    );
  }

  /** Opens no path but those of `devices`. `wait`: for an interface that isn't there yet. */
  async connect({ path, universe, driver = firstUsbDriver, model, confirmModel, wait, ...ids }: Loose): Promise<void> {
    refuseUnless(this.#hardwareAllowed, 'This companion runs as a simulation and opens no device.');
    refuseUnless(this.#serial !== undefined, 'The USB driver runtime is unavailable.');
    refuseUnless(model === usbModel.model && confirmModel === true, 'The interface model must be confirmed.');
    refuseUnless(isIntegerInRange(universe, 1, UNIVERSES), 'Choose a universe from 1 to 16.');
    refuseUnless(isSerialDriverId(driver), 'This companion has no such DMX driver.');
    // It may hold that very port.
    await this.#mending;
    const device = wait === true ? awaitedDevice(path, ids) : (await this.devices()).find((one) => one.path === path);
    refuseUnless(device !== undefined, 'That USB interface is not connected.');
    // One that is missing may have left its path to another one, and two that are awaited may have one number.
    const isTaken = (patch: Patch) => {
      const [isSame, isThere] = [isSameUsbDevice(patch.device, device), patch.device.path === path];
      if (wait === true) return isSame && isThere;
      return patch.port ? isThere : isSame;
    };
    refuseUnless(
      !this.#patches.some((patch) => patch.universe === universe || isTaken(patch)),
      'That interface or universe is patched already.',
    );
    const port =
      wait === true
        ? undefined
        : await this.#serial.open({ path: device.path, ...serialDrivers[driver].line }).catch((problem: Error) => {
            throw new Refusal(`The USB interface ${refusalOf(problem)}`);
          });
    this.#patches = [...this.#patches, { device, driver, universe, port, sent: 0 }];
    if (wait === true) await this.mend();
  }

  /** Takes up the interfaces that are there again. One look at a time: some take long to open. */
  mend(): Promise<void> {
    this.#mending ??= this.#lookForMissing().finally(() => {
      this.#mending = undefined;
    });
    return this.#mending;
  }

  async #lookForMissing(): Promise<void> {
    const missing = this.#patches.filter(({ port }) => !port);
    if (missing.length === 0) return;
    const devices = await this.devices();
    for (const patch of missing) {
      const others = this.#patches.filter((one) => one !== patch);
      const free = devices.filter(({ path }) => !others.some((one) => one.port && one.device.path === path));
      const awaited = others.filter(({ port }) => !port).map((one) => one.device);
      const device = findUsbDevice(patch.device, free, awaited);
      if (!device) {
        patch.refusal = undefined;
        continue;
      }
      patch.opening = this.#open(patch, device);
      await patch.opening;
    }
  }

  async #open(patch: Patch, device: UsbDmxDevice): Promise<void> {
    const line = { path: device.path, ...serialDrivers[patch.driver].line };
    const port = await this.#serial?.open(line).catch((problem: Error) => {
      patch.refusal = refusalOf(problem);
    });
    if (port && !this.#patches.includes(patch)) await close(port);
    else if (port) Object.assign(patch, { device, port, refusal: undefined });
  }

  /** Older consoles name no universe. */
  async disconnect({ path, universe }: Loose): Promise<void> {
    const patch = this.#patches.find((one) =>
      universe === undefined ? one.device.path === path : one.universe === universe,
    );
    this.#patches = this.#patches.filter((one) => one !== patch);
    if (patch?.port) await close(patch.port);
  }

  /** A port that is still busy skips the frame: the next one is newer. */
  send(universes: Universes): void {
    this.#last = undefined;
    for (const patch of this.#patches) if (!patch.underWay) void this.#write(patch, universes);
  }

  async end(universes: Universes): Promise<void> {
    this.#last = universes;
    const ends = this.#patches.map(async (patch) => {
      // It may hold the frame from before it was missing.
      await patch.opening;
      for (let count = 0; count < LAST_FRAMES && this.#last === universes; count++) {
        while (patch.underWay) await patch.underWay;
        await this.#write(patch, universes);
      }
    });
    await within(PATIENCE_MS, Promise.all(ends));
  }

  async close(): Promise<void> {
    await Promise.all(this.#patches.map((patch) => this.disconnect(patch)));
  }

  async #write(patch: Patch, universes: Universes): Promise<void> {
    const { port } = patch;
    if (!port) return;
    patch.underWay = serialDrivers[patch.driver].write(port, slotsOf(universes, patch.universe)).then(
      () => {
        patch.underWay = undefined;
        patch.sent++;
      },
      () => {
        patch.underWay = undefined;
        patch.port = undefined;
        void close(port);
      },
    );
    await patch.underWay;
  }
}
