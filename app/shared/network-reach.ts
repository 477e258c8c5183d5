/** Where other devices find this computer's service, and what the operator must know of that. */
export type NetworkReach = {
  /** What links begin with, such as `https://192.168.1.20:19301`. */
  readonly origin: string;
  /** The origin is this computer's name for itself: no other device can follow a link. */
  readonly isOffline: boolean;
  /** The certificate was made here, so a browser warns once. */
  readonly isSelfSigned: boolean;
  /** Why nobody listens there. */
  readonly problem?: string;
};
