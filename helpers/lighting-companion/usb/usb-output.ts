import {
  firstUsbDriver,
  type UsbDmxDevice,
  type UsbDmxStatus,
  usbModel,
} from '../../../app/shared/lighting/companion-status.ts';
import type { Universes } from '../../../app/shared/lighting/dmx.ts';
import { UNIVERSES } from '../../../app/shared/lighting/show.ts';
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
  readonly device: UsbDmxDevice;
  readonly driver: SerialDriverId;
  readonly universe: number;
  readonly port: SerialPort;
  sent: number;
  underWay?: Promise<void>;
  /** For good: a cable that is plugged in again is another port. */
  failed?: boolean;
};

const close = ({ port }: Patch) =>
  within(
    PATIENCE_MS,
    port.close().catch(() => {}),
  );

/** The USB interfaces that are patched, each to one universe. */
export class UsbOutput {
  readonly #serial: SerialPorts | undefined;
  readonly #hardwareAllowed: boolean;
  readonly #failed: () => void;
  #patches: readonly Patch[] = [];
  #discoveryWarning: string | undefined;

  constructor(serial: SerialPorts | undefined, hardwareAllowed: boolean, failed: () => void) {
    this.#serial = serial;
    this.#hardwareAllowed = hardwareAllowed;
    this.#failed = failed;
  }

  get isPatched(): boolean {
    return this.#patches.length > 0;
  }

  get error(): string | undefined {
    const patch = this.#patches.find(({ failed }) => failed);
    return patch && `The USB interface of Universe ${patch.universe} stopped answering: unpatch it, and patch it again`;
  }

  status(armed: boolean): UsbDmxStatus {
    const patches = this.#patches.map(({ device, driver, universe, sent, failed }) => {
      const state = failed ? 'error' : armed ? 'armed' : 'ready';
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
      error: this.error,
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

  /** Opens no path but those of `devices`. */
  async connect({ path, universe, driver = firstUsbDriver, model, confirmModel }: Loose): Promise<void> {
    refuseUnless(this.#hardwareAllowed, 'This companion runs as a simulation and opens no device.');
    refuseUnless(this.#serial !== undefined, 'The USB driver runtime is unavailable.');
    refuseUnless(model === usbModel.model && confirmModel === true, 'The interface model must be confirmed.');
    refuseUnless(isIntegerInRange(universe, 1, UNIVERSES), 'Choose a universe from 1 to 16.');
    refuseUnless(isSerialDriverId(driver), 'This companion has no such DMX driver.');
    refuseUnless(
      !this.#patches.some((patch) => patch.device.path === path || patch.universe === universe),
      'That interface or universe is patched already.',
    );
    const device = (await this.devices()).find((one) => one.path === path);
    refuseUnless(device !== undefined, 'That USB interface is not connected.');
    const port = await this.#serial
      .open({ path: device.path, ...serialDrivers[driver].line })
      .catch(({ message }: Error) => {
        throw new Refusal(`The USB interface can’t be opened: ${message.replace(/^Error:? /, '')}`);
      });
    this.#patches = [...this.#patches, { device, driver, universe, port, sent: 0 }];
  }

  async disconnect(path: unknown): Promise<void> {
    const patch = this.#patches.find(({ device }) => device.path === path);
    this.#patches = this.#patches.filter((one) => one !== patch);
    if (patch) await close(patch);
  }

  /** A port that is still busy skips the frame: the next one is newer. */
  send(universes: Universes): void {
    for (const patch of this.#patches) if (!patch.underWay) void this.#write(patch, universes);
  }

  async end(universes: Universes): Promise<void> {
    const ends = this.#patches.map(async (patch) => {
      for (let count = 0; count < LAST_FRAMES; count++) {
        while (patch.underWay) await patch.underWay;
        await this.#write(patch, universes);
      }
    });
    await within(PATIENCE_MS, Promise.all(ends));
  }

  async close(): Promise<void> {
    await Promise.all(this.#patches.map(({ device }) => this.disconnect(device.path)));
  }

  async #write(patch: Patch, universes: Universes): Promise<void> {
    if (patch.failed) return;
    patch.underWay = serialDrivers[patch.driver].write(patch.port, slotsOf(universes, patch.universe)).then(
      () => {
        patch.underWay = undefined;
        patch.sent++;
      },
      () => {
        patch.underWay = undefined;
        patch.failed = true;
        if (this.#patches.includes(patch)) this.#failed();
      },
    );
    await patch.underWay;
  }
}
