import { Refusal } from '../../../shared/refusal.ts';
import type { Engine, EngineMaker, Engines } from '../../shell/engines.ts';

/** Each fails with a sentence for the operator. */
export interface GuestControls {
  setGuestLive(guestId: string, live: boolean): Promise<void>;
  /** Takes every guest off air. */
  returnToCamera(): Promise<void>;
}

/** What each guest hears. */
export interface GuestReturnBuses {
  setReturnInput(guestId: string, stream: MediaStream | undefined): void;
}

/** Holds the guest room and the connections to its callers. */
export interface GuestHost extends Engine {
  /** There while a room is open. */
  readonly controls: GuestControls | undefined;
  /** There while a guest is connected. */
  readonly returnBuses?: GuestReturnBuses;
}

/** No room can be opened, so nobody calls. */
export const guestHost: EngineMaker<GuestHost> = () => ({ controls: undefined, close: () => {} });

/** Those of the open room. */
export function guestControls(engines: Engines): GuestControls {
  const { controls } = engines.get(guestHost);
  if (!controls) throw new Refusal('Guest controls are unavailable');
  return controls;
}
