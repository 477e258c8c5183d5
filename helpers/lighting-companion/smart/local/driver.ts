import type { LocalSmartState } from '../../../../app/shared/lighting/smart-lights.ts';

export type LampAddress = { readonly id: string; readonly ip: string };

/** `name` is the lamp's own, and may be empty. */
export type FoundLamp = LampAddress & { readonly name: string };

/** One make of lamp. Once the signal has aborted, it sends nothing more. */
export type Driver = {
  /** For the lamp's card. */
  readonly control: string;
  find(signal: AbortSignal): Promise<readonly FoundLamp[]>;
  /** Fails when the lamp at that address has another id. */
  read(ip: string, id: string | undefined, signal: AbortSignal): Promise<FoundLamp & { state: LocalSmartState }>;
  /** Gives the state that the lamp tells afterwards. */
  apply(lamp: LampAddress, state: LocalSmartState, signal: AbortSignal): Promise<LocalSmartState>;
};

/** Wi-Fi loses broadcasts: a search asks this often, and listens this long after each. */
export const SEARCH_ROUNDS = 3;
export const ROUND_MS = 800;
/** For a lamp that was heard to tell its name. */
export const NAME_MS = 2500;
