/** `to`: the id of the window that is meant, where only one is. */
export type GuestVideoShareMessage = { readonly request: string; readonly to?: string } & (
  | { readonly type: 'request'; readonly guest: string }
  | { readonly type: 'offer' | 'answer'; readonly sdp: RTCSessionDescriptionInit }
  | { readonly type: 'ice'; readonly candidate: RTCIceCandidateInit }
  | { readonly type: 'ping' | 'bye' | 'ended' }
);

export type Received = GuestVideoShareMessage & { readonly from: string };

export type GuestSurface = HTMLVideoElement | HTMLCanvasElement;

/** A guest who is connected in this window. */
export type LocalGuest = {
  readonly id: string;
  readonly name: string;
  readonly stream: MediaStream;
  readonly video: HTMLVideoElement;
  /** What to draw from: the treated picture, where there is one. */
  surface(): GuestSurface;
};

/** What the two sides of the share need of their window. */
export interface ShareWindow {
  findLiveLocalGuest(guestId: string): LocalGuest | undefined;
  postGuestMessage(message: GuestVideoShareMessage): void;
}
