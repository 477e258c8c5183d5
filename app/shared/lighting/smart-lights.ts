// What the console and the companion say to each other of smart lights.
import { isExactRecordOf, isFlag, isOneOf, isOptional } from '../check.ts';
import { isHexColor, isUnitNumber } from './values.ts';

/** Of each kind: in a list, a library or a look. */
export const MOST_SMART_LIGHTS = 128;
export const LONGEST_NAME = 160;
export const LONGEST_FADE_MS = 60_000;

export function isPrivateIpv4(text: unknown): text is string {
  if (typeof text !== 'string') return false;
  const parts = text.split('.');
  if (parts.length !== 4 || !parts.every((part) => /^(0|[1-9]\d{0,2})$/.test(part) && Number(part) <= 255))
    return false;
  const [first, second = 0] = parts.map(Number);
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168);
}

/** Each from 0 to 1. */
export type SmartColor = { readonly red: number; readonly green: number; readonly blue: number };

export const isSmartColor = isExactRecordOf<SmartColor>({ red: isUnitNumber, green: isUnitNumber, blue: isUnitNumber });

export type SmartLightState = {
  readonly on: boolean;
  readonly brightness: number;
  /** A colour or a white, never both. */
  readonly color?: SmartColor;
  readonly kelvin?: number;
};

// LIFX and WLED

export const localProviders = ['lifx', 'wled'] as const;
export type LocalProvider = (typeof localProviders)[number];
export type LocalSmartState = { readonly on: boolean; readonly brightness: number };

export type FoundSmartLight = {
  readonly provider: LocalProvider;
  /** Its MAC address. */
  readonly id: string;
  readonly ip: string;
  readonly name?: string;
};

export type LocalSmartLight = Required<FoundSmartLight> & {
  readonly key: string;
  readonly group: string;
  /** How it is controlled, in a few words. */
  readonly control: string;
  readonly state: LocalSmartState;
  readonly connected: boolean;
  readonly capabilities: { readonly brightness: boolean };
};

export type LocalSmartStatus = {
  readonly available: boolean;
  readonly lights: readonly LocalSmartLight[];
  readonly discovered: readonly FoundSmartLight[];
};

export const isLocalProvider = isOneOf(localProviders);

export const isLocalLightId = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{12}$/.test(value);

export const localLightKey = ({ provider, id }: Pick<FoundSmartLight, 'provider' | 'id'>): string =>
  `${provider}:${id}`;

export const isLocalSmartState = isExactRecordOf<LocalSmartState>({ on: isFlag, brightness: isUnitNumber });

// Geeni and Tuya

export const tuyaRegions = ['us', 'usEast', 'eu', 'euWest', 'cn', 'in'] as const;
export const tuyaProtocols = ['3.1', '3.3', '3.4', '3.5'] as const;
export const tuyaProfiles = ['auto', 'A', 'B', 'C'] as const;
export type TuyaRegion = (typeof tuyaRegions)[number];
export type TuyaProtocol = (typeof tuyaProtocols)[number];
export type TuyaProfile = (typeof tuyaProfiles)[number];
export const LOCAL_KEY_LENGTH = 16;

export type GeeniLightState = LocalSmartState & {
  /** `#rrggbb`. */
  readonly color?: string;
  /** From warm (0) to cool (1). */
  readonly temperature?: number;
};

export type GeeniLight = {
  readonly id: string;
  readonly name: string;
  readonly group: string;
  readonly ip: string;
  readonly connected: boolean;
  readonly state: GeeniLightState;
  readonly capabilities: { readonly color: boolean; readonly temperature: boolean };
};

/** Anybody on the network can say this of themselves. */
export type TuyaAnnouncement = { readonly id: string; readonly ip: string };

export type GeeniStatus = {
  readonly available: boolean;
  readonly armed: boolean;
  readonly lights: readonly GeeniLight[];
  readonly discovered: readonly TuyaAnnouncement[];
  readonly imported?: readonly { readonly id: string; readonly name: string }[];
  readonly cloudImportAvailable: boolean;
  readonly error?: string;
};

export const isGeeniLightState = isExactRecordOf<GeeniLightState>({
  on: isFlag,
  brightness: isUnitNumber,
  color: isOptional(isHexColor),
  temperature: isOptional(isUnitNumber),
});

// Hue

export type HueBridgeStatus = {
  readonly available: boolean;
  readonly paired: boolean;
  readonly armed: boolean;
  readonly tlsPinned: boolean;
  readonly certificate?: { readonly ip: string; readonly fingerprintSha256: string };
  readonly bridge?: { readonly id: string; readonly ip: string };
  readonly lights: readonly { readonly id: string; readonly name: string; readonly reachable: boolean }[];
  readonly error?: string;
};

export type HueLightState = SmartLightState & { readonly lightId: string };
export type HueRecallRequest = { readonly transitionMs: number; readonly states: readonly HueLightState[] };

export type SmartLightsStatus = {
  readonly localSmart?: LocalSmartStatus;
  readonly geeni?: GeeniStatus;
  readonly hue?: HueBridgeStatus;
};
