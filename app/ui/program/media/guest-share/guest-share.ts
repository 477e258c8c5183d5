/*
 * Shows guests connected in one window in the others too, over peer connections that are arranged
 * on a broadcast channel. One object serves both sides: the senders answer requests for guests who
 * are live here, the subscriptions ask for guests who are wanted here, and both look up guests and
 * post messages through it. A local guest or a subscription opens the channel and its timer. They
 * close again when no guests, senders or subscriptions are left.
 */
import { isText } from '../../../../shared/check.ts';
import { asRecord } from '../../../../shared/record.ts';
import { isLiveTrack } from '../../../shell/engine/live-track.ts';
import { randomUuid } from '../../../shell/engine/moment.ts';
import { Signal } from '../../../shell/signal.ts';
import { guestDeviceId, parseGuestDeviceId } from '../../../streaming/model/guests.ts';
import type { GuestVideoShareMessage, LocalGuest, Received, ShareWindow } from './messages.ts';
import { GuestSenders } from './senders.ts';
import { GuestSubscriptions, type GuestVideoSubscription } from './subscriptions.ts';

const CHANNEL = 'corvellan-guest-background-video-v1';
const UPKEEP_MS = 2000;

export const emptyGuestsSnapshot: readonly LocalGuest[] = [];

export const hasLiveVideo = ({ stream }: LocalGuest): boolean => stream.getVideoTracks().some(isLiveTrack);

/**
 * Guests are connected in the console, and wanted in the output windows too. Their video travels there over
 * connections within this computer, which the windows arrange on a broadcast channel. Idle, it holds nothing open.
 */
export class GuestShare implements ShareWindow {
  readonly #channelName: string;
  readonly #guests = new Signal(emptyGuestsSnapshot);
  /**
   * Both get this object before the constructor body has run, so their own constructors may store
   * it but not use it yet.
   */
  readonly #senders = new GuestSenders(this);
  readonly #subscriptions = new GuestSubscriptions(this);
  readonly #windowId = randomUuid();
  #open: { readonly channel: BroadcastChannel; readonly upkeep: ReturnType<typeof setInterval> } | undefined;

  readonly subscribeLocalGuests = this.#guests.subscribe;
  readonly localGuestsSnapshot = this.#guests.get;

  constructor(channelName = CHANNEL) {
    this.#channelName = channelName;
  }

  /** The guest room tells whenever its connections change. */
  setLocalGuests(guests: readonly LocalGuest[]): void {
    this.#guests.set(guests.filter(({ id }) => parseGuestDeviceId(guestDeviceId(id))));
    // The new list has to be set by now, since both sides look guests up in it. Closing comes
    // last, because the senders still post their 'ended' messages on the channel.
    this.#subscriptions.followLocalGuests();
    this.#senders.followLocalGuests();
    if (this.#guests.get().length > 0) this.#openGuestChannel();
    this.#closeGuestChannelIfIdle();
  }

  subscribeGuestVideo(guestId: string): GuestVideoSubscription {
    // Comes first because subscribing may post a request at once, and without a channel that
    // message would be dropped.
    this.#openGuestChannel();
    return this.#subscriptions.subscribe(guestId, () => this.#closeGuestChannelIfIdle());
  }

  findLiveLocalGuest(guestId: string): LocalGuest | undefined {
    return this.#guests.get().find((guest) => guest.id === guestId && hasLiveVideo(guest));
  }

  postGuestMessage(message: GuestVideoShareMessage): void {
    this.#open?.channel.postMessage({ ...message, from: this.#windowId });
  }

  #openGuestChannel(): void {
    if (this.#open) return;
    const channel = new BroadcastChannel(this.#channelName);
    channel.onmessage = async ({ data }) => {
      if (!this.#isForThisWindow(data)) return;
      // What fails is not repaired here: the receiver asks again.
      await Promise.allSettled([this.#senders.hear(data), this.#subscriptions.hear(data)]);
      this.#closeGuestChannelIfIdle();
    };
    const upkeep = setInterval(() => {
      this.#subscriptions.upkeep();
      this.#senders.upkeep();
      this.#closeGuestChannelIfIdle();
    }, UPKEEP_MS);
    this.#open = { channel, upkeep };
  }

  #isForThisWindow(message: unknown): message is Received {
    // A message without `to` is meant for every window, so it counts as addressed to this one.
    const { from, to = this.#windowId, request } = asRecord(message);
    return isText(from) && from !== this.#windowId && to === this.#windowId && isText(request);
  }

  #closeGuestChannelIfIdle(): void {
    // Can be called at any time: where nothing is open, the lines below do nothing.
    if (this.#guests.get().length > 0 || !this.#senders.isIdle || !this.#subscriptions.isIdle) return;
    clearInterval(this.#open?.upkeep);
    this.#open?.channel.close();
    this.#open = undefined;
  }
}

/** One a window, with or without a signed-in account. */
export const guestShare = new GuestShare();
