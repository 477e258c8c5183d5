/*
 * Answers other windows' requests for guests who are live here, with one peer connection for each
 * request id. A request leads to an offer, the answer and the candidates complete the connection,
 * and pings keep it. A bye, a long silence or the loss of the guest ends it, which also gives back
 * the lease on the guest's canvas.
 */
import { addOrQueueIce, describe, flushQueuedIce, newLoopbackPeer } from './loopback-peer.ts';
import type { Received, ShareWindow } from './messages.ts';
import { SenderCanvases } from './sender-canvas.ts';

/** A window that was closed says no goodbye. */
const UNWANTED_AFTER_MS = 15_000;

type Sender = {
  readonly guest: string;
  /** The receiving window. */
  readonly to: string;
  readonly pc: RTCPeerConnection;
  readonly ice: RTCIceCandidateInit[];
  /** Its last ping. */
  at: number;
  release(): void;
};

/** Sends this window's guests to the windows that ask for them. */
export class GuestSenders {
  readonly #window: ShareWindow;
  readonly #canvases: SenderCanvases;
  /** By request id. */
  readonly #senders = new Map<string, Sender>();

  constructor(window: ShareWindow) {
    this.#window = window;
    this.#canvases = new SenderCanvases(window);
  }

  get isIdle(): boolean {
    return this.#senders.size === 0;
  }

  async hear(message: Received): Promise<void> {
    const { request, from } = message;
    const sender = this.#senders.get(request);
    // A request that is already known is not offered again, so a receiver may repeat it while the
    // offer is on its way.
    if (!sender && message.type === 'request') return this.#offer(message.guest, request, from);
    // Leaves out unknown requests, and messages from a window other than the one that asked.
    if (sender?.to !== from) return;
    if (message.type === 'ping') sender.at = performance.now();
    if (message.type === 'bye') this.#drop(request, sender);
    if (message.type === 'ice') await addOrQueueIce(sender.pc, sender.ice, message.candidate);
    if (message.type === 'answer') {
      await sender.pc.setRemoteDescription(message.sdp);
      // Candidates that came before the answer were queued, as a connection takes none without a
      // remote description.
      await flushQueuedIce(sender.pc, sender.ice);
    }
  }

  followLocalGuests(): void {
    for (const [request, sender] of this.#senders) {
      if (this.#window.findLiveLocalGuest(sender.guest)) continue;
      this.#window.postGuestMessage({ type: 'ended', to: sender.to, request });
      this.#drop(request, sender);
    }
  }

  upkeep(): void {
    for (const [request, sender] of this.#senders) {
      if (performance.now() - sender.at > UNWANTED_AFTER_MS) this.#drop(request, sender);
    }
  }

  async #offer(guest: string, request: string, to: string): Promise<void> {
    const window = this.#window;
    if (!window.findLiveLocalGuest(guest)) return;
    const { stream, release } = this.#canvases.acquireGuestSender(guest);
    const pc = newLoopbackPeer((candidate) => window.postGuestMessage({ type: 'ice', to, request, candidate }));
    // Stored before the first await, so that a repeated request or an early candidate finds it.
    this.#senders.set(request, { guest, to, pc, ice: [], at: performance.now(), release });
    // The tracks have to be there before the offer is made, or it would hold no video.
    for (const track of stream.getVideoTracks()) pc.addTrack(track, stream);
    window.postGuestMessage({ type: 'offer', to, request, sdp: await describe(pc) });
  }

  #drop(request: string, { pc, release }: Sender): void {
    pc.close();
    release();
    this.#senders.delete(request);
  }
}
