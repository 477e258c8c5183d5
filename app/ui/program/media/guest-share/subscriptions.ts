import { randomUuid } from '../../../shell/engine/moment.ts';
import { addOrQueueIce, describe, flushQueuedIce, newLoopbackPeer } from './loopback-peer.ts';
import type { GuestSurface, Received, ShareWindow } from './messages.ts';

/** Where answers fail at once, asking goes on with pauses. */
const ASK_AGAIN_MS = 3000;
/** A console that loads anew in this moment has forgotten who asked. */
const FORGOTTEN_AFTER_MS = 15_000;

export type GuestVideoSubscription = {
  /** Nothing while the guest's picture isn't there. */
  surface(): GuestSurface | undefined;
  /** Hears when the picture has gone. Ends with the returned function. */
  onInvalidate(listener: () => void): () => void;
  release(): void;
};

type Subscription = {
  readonly guest: string;
  readonly video: HTMLVideoElement;
  readonly ice: RTCIceCandidateInit[];
  readonly invalidations: Set<() => void>;
  request: string;
  /** When this request was first made, or its offer answered. */
  requestedAt: number;
  users: number;
  pc: RTCPeerConnection | undefined;
  /** The guest is live in this very window: nothing needs to travel. */
  local: boolean;
};

function invalidate({ invalidations }: Subscription): void {
  for (const listener of [...invalidations]) listener();
}

function resetGuestSubscription(subscription: Subscription): void {
  subscription.pc?.close();
  subscription.pc = undefined;
  subscription.video.srcObject = null;
  subscription.ice.length = 0;
  invalidate(subscription);
}

/** Gets the guests that this window shows, wherever they are connected. */
export class GuestSubscriptions {
  readonly #window: ShareWindow;
  /** By guest id. */
  readonly #subscriptions = new Map<string, Subscription>();

  constructor(window: ShareWindow) {
    this.#window = window;
  }

  get isIdle(): boolean {
    return this.#subscriptions.size === 0;
  }

  subscribe(guest: string, released: () => void): GuestVideoSubscription {
    const subscription = this.#subscriptions.get(guest) ?? this.#open(guest);
    const { video, invalidations } = subscription;
    subscription.users += 1;
    let held = true;
    return {
      surface: () =>
        this.#window.findLiveLocalGuest(guest)?.surface() ??
        (video.srcObject && video.readyState >= video.HAVE_CURRENT_DATA ? video : undefined),
      onInvalidate(listener) {
        invalidations.add(listener);
        return () => void invalidations.delete(listener);
      },
      release: () => {
        if (!held) return;
        held = false;
        subscription.users -= 1;
        if (subscription.users > 0) return;
        this.#window.postGuestMessage({ type: 'bye', request: subscription.request });
        this.#subscriptions.delete(guest);
        resetGuestSubscription(subscription);
        released();
      },
    };
  }

  async hear(message: Received): Promise<void> {
    const subscription = [...this.#subscriptions.values()].find(({ request }) => request === message.request);
    if (!subscription) return;
    if (message.type === 'ended') this.#beginAnew(subscription);
    if (message.type === 'ice') await addOrQueueIce(subscription.pc, subscription.ice, message.candidate);
    if (message.type === 'offer') await this.#answer(subscription, message.sdp, message.from);
  }

  followLocalGuests(): void {
    for (const subscription of this.#subscriptions.values()) {
      const wasLocal = subscription.local;
      subscription.local = this.#isLocal(subscription.guest);
      if (wasLocal && !subscription.local) invalidate(subscription);
    }
  }

  upkeep(): void {
    for (const subscription of this.#subscriptions.values()) {
      const { guest, request, pc, requestedAt } = subscription;
      if (this.#isLocal(guest)) continue;
      this.#window.postGuestMessage({ type: 'ping', request });
      if (pc?.connectionState === 'connected') continue;
      if (performance.now() - requestedAt > FORGOTTEN_AFTER_MS) this.#beginAnew(subscription);
      // The same request: on a busy computer its offer may still be on the way.
      else if (!pc) this.#ask(subscription);
    }
  }

  #ask({ guest, request }: Subscription): void {
    this.#window.postGuestMessage({ type: 'request', request, guest });
  }

  #beginAnew(subscription: Subscription): void {
    resetGuestSubscription(subscription);
    const now = performance.now();
    const isFirstFailure = now - subscription.requestedAt > ASK_AGAIN_MS;
    Object.assign(subscription, { request: randomUuid(), requestedAt: now });
    if (isFirstFailure) this.#ask(subscription);
  }

  #isLocal(guest: string): boolean {
    return this.#window.findLiveLocalGuest(guest) !== undefined;
  }

  #open(guest: string): Subscription {
    const subscription: Subscription = {
      guest,
      video: Object.assign(document.createElement('video'), { muted: true, playsInline: true, autoplay: true }),
      ice: [],
      invalidations: new Set(),
      request: randomUuid(),
      requestedAt: performance.now(),
      users: 0,
      pc: undefined,
      local: this.#isLocal(guest),
    };
    this.#subscriptions.set(guest, subscription);
    if (!subscription.local) this.#ask(subscription);
    return subscription;
  }

  async #answer(subscription: Subscription, offer: RTCSessionDescriptionInit, to: string): Promise<void> {
    const { request, video } = subscription;
    const window = this.#window;
    // A closed connection reports nothing more, so the handlers below are always those of the current one.
    subscription.pc?.close();
    const pc = newLoopbackPeer((candidate) => window.postGuestMessage({ type: 'ice', to, request, candidate }));
    subscription.pc = pc;
    subscription.requestedAt = performance.now();
    pc.ontrack = ({ track }) => {
      video.srcObject = new MediaStream([track]);
      // It is refused only when the picture has gone again meanwhile.
      video.play().catch(() => {});
    };
    pc.onconnectionstatechange = () => {
      if (['failed', 'closed', 'disconnected'].includes(pc.connectionState)) this.#beginAnew(subscription);
    };
    try {
      await pc.setRemoteDescription(offer);
      await flushQueuedIce(pc, subscription.ice);
      window.postGuestMessage({ type: 'answer', to, request, sdp: await describe(pc) });
    } catch {
      if (subscription.pc === pc) this.#beginAnew(subscription);
    }
  }
}
