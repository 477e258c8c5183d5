/** A caller whose sound has arrived. */
export type ConnectedGuest = { readonly id: string; readonly name: string; readonly live: boolean };

/** `grid` fills the stream's picture; `strip` lies over the foot of Program. */
export type GuestLayout = 'grid' | 'strip';

/** Layers and settings name a guest's video as they name a camera. */
export const guestDeviceId = (guestId: string): string => `guest:${guestId}`;

export const GUEST_MISSING = 'Guest camera is not connected.';

export const parseGuestDeviceId = (deviceId: string | undefined): string | undefined =>
  /^guest:([\w-]{1,128})$/.exec(deviceId ?? '')?.[1];
