// What the companion tells of itself. Members are optional where an older companion leaves them out.
import { asRecord } from '../record.ts';
import { refuseUnless } from '../refusal.ts';
import type { DmxProtocol } from './dmx-protocols.ts';
import type { LightingEngineSnapshot } from './protocol.ts';
import type { SmartLightsStatus } from './smart-lights.ts';

/** One universe of the show, sent to one place of the network. */
export type DmxRoute = {
  readonly universe: number;
  readonly protocol: DmxProtocol;
  /** Of the universe, as the protocol counts them. */
  readonly address: number;
  /** An address of this computer. */
  readonly interface: string;
  readonly destination: string;
  readonly priority: number;
};

export type ArtNetNode = {
  readonly ip: string;
  readonly port: number;
  /** Of its firmware. */
  readonly version: number;
  readonly outputs: readonly number[];
  readonly shortName: string;
  readonly oem: number;
};

export type ArtTimecodeStatus = {
  readonly hours: number;
  readonly minutes: number;
  readonly seconds: number;
  readonly frames: number;
  readonly drop: boolean;
  /** Frames a second. */
  readonly exact: number;
  /** False while the last frame is held. */
  readonly locked: boolean;
  /** Seconds. */
  readonly position: number;
};

/** What each writes to its interface, the companion knows (`usb/serial-drivers.ts`). */
export const usbDriverIds = ['usb-pro', 'open-dmx', 'udmx'] as const;
export type UsbDriverId = (typeof usbDriverIds)[number];

/** Of whatever names none: it dates from before there were others. */
export const firstUsbDriver = 'usb-pro';

/** Every request to open an interface confirms this. */
export const usbModel = { model: '70304', confirmModel: true } as const;

export type UsbDriver = { readonly id: UsbDriverId; readonly name: string; readonly description: string };

export type UsbDmxDevice = {
  readonly path: string;
  readonly manufacturer: string;
  readonly serialNumber: string;
  readonly vendorId: string;
  readonly productId: string;
  /** Those that fit; empty when none does. */
  readonly drivers?: readonly UsbDriverId[];
  readonly suggestedDriver?: UsbDriverId;
};

/** Usable while "ready" or "armed"; "missing" until the interface is there again. `sent` counts frames. */
export type UsbAdapterStatus = { readonly state: string; readonly sent: number };

export type UsbPatchStatus = {
  readonly path: string;
  readonly device?: UsbDmxDevice;
  readonly driver: UsbDriverId;
  readonly universe: number;
  readonly adapter: UsbAdapterStatus;
};

export type UsbDmxStatus = {
  readonly available: boolean;
  readonly hardwareAllowed: boolean;
  readonly drivers?: readonly UsbDriver[];
  readonly patches?: readonly UsbPatchStatus[];
  /** With `device` and `universe`: the first patch, and an older companion's only one. */
  readonly adapter?: UsbAdapterStatus;
  readonly device?: UsbDmxDevice;
  readonly universe?: number;
  /** Of an older companion: it keeps output off. */
  readonly error?: string;
  /** An interface that isn't there can be patched, and is used once it is. */
  readonly waitsForDevices?: boolean;
  readonly discoveryWarning?: string;
};

export type UsbChannelTestStatus = {
  /** In bench mode, where no show is sent. */
  readonly allowed: boolean;
  readonly active?: boolean;
  readonly address?: number;
  readonly value?: number;
  /** Until the companion ends the test by itself. */
  readonly expiresInMs?: number;
};

export type OscStatus = {
  readonly oscEnabled?: boolean;
  readonly oscApply?: boolean;
  readonly oscPort?: number;
  readonly oscAccepted?: number;
  readonly oscRejected?: number;
  readonly oscLast?: { readonly type: string };
  readonly oscError?: string;
};

export type ArtNetInputStatus = {
  readonly artnetNodes: readonly ArtNetNode[];
  readonly artnetDiscoveryBusy?: boolean;
  readonly artnetDiscoveryError?: string;
  readonly artTimecodeEnabled?: boolean;
  readonly artTimecodePort?: number;
  readonly artTimecode?: ArtTimecodeStatus;
  readonly artTimecodeError?: string;
};

export type CompanionStatus = OscStatus &
  SmartLightsStatus &
  ArtNetInputStatus & {
    readonly version: 1;
    readonly armed: boolean;
    readonly interfaces: readonly string[];
    readonly routes: readonly DmxRoute[];
    /** Network packets so far. */
    readonly sent?: number;
    /** What keeps output off, or else what was refused. */
    readonly error?: string;
    /** Within the last second. An older companion has it only in `error`. */
    readonly refused?: string;
    /** So far: the same sentence may tell of another one. */
    readonly refusals?: number;
    /** What doesn't get through at present, in a sentence each. The other ways out are served. */
    readonly missing?: readonly string[];
    readonly snapshot?: LightingEngineSnapshot & { readonly error?: string };
    readonly usb?: UsbDmxStatus;
    readonly usbChannelTest?: UsbChannelTestStatus;
    readonly globalSnapshotSupport?: boolean;
    readonly editSupport?: boolean;
    /** It works out what a press means (`meant`). */
    readonly pressSupport?: boolean;
    readonly manualChannelSupport?: boolean;
    readonly manualAddressLimit?: number;
  };

/** Only the frame is checked: the companion is a part of this program. */
export function validateCompanionStatus(value: unknown): CompanionStatus {
  const { version, armed, interfaces, routes, artnetNodes } = asRecord(value);
  refuseUnless(
    version === 1 && typeof armed === 'boolean' && [interfaces, routes, artnetNodes].every(Array.isArray),
    'Invalid lighting companion status; restart the installed companion and reconnect',
  );
  return value as CompanionStatus;
}

/** Also of an older companion, which has one adapter and no list. */
export function usbPatchesOf(usb: UsbDmxStatus | undefined): readonly UsbPatchStatus[] {
  if (usb?.patches) return usb.patches;
  if (!usb?.adapter) return [];
  const { device, universe = 1, adapter } = usb;
  return [{ path: device?.path ?? 'legacy', device, driver: firstUsbDriver, universe, adapter }];
}

export const isUsable = ({ adapter }: UsbPatchStatus): boolean => ['ready', 'armed'].includes(adapter.state);

/** There is somewhere to send to. One interface that is missing keeps no other dark. */
export function isCompanionOutputReady(status: CompanionStatus | undefined): boolean {
  if (!status || status.usbChannelTest?.allowed || status.usb?.error) return false;
  return status.routes.length > 0 || (status.usb?.hardwareAllowed === true && usbPatchesOf(status.usb).some(isUsable));
}

/** And there is something to send. */
export function isCompanionArmReady(status: CompanionStatus | undefined): boolean {
  return isCompanionOutputReady(status) && !status?.error && Boolean(status?.snapshot) && !status?.snapshot?.error;
}
