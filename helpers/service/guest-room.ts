import { randomUUID } from 'node:crypto';
import {
  GUEST_GONE_AFTER_MS,
  type GuestMember,
  type GuestPeerSignal,
  type GuestState,
  LONGEST_CANDIDATE,
} from '../../app/shared/guest-room.ts';
import { HttpRefusal } from './requests.ts';
import { hashToken, newToken } from './tokens.ts';

const INVITATION_MS = 24 * 3_600_000;
const HOST_GONE_AFTER_MS = 10 * 60_000;
const GUESTS_A_PAGE = 50;
const SIGNALS_A_PAGE = 100;
/** A connection takes one description and a few dozen candidates. */
const MOST_WAITING_SIGNALS = 128;
/** Of all signals that wait in a room. One guest can fill half of it at most. */
const MOST_WAITING_CHARACTERS = 16 * 2 ** 20;
/** A guest's page asks every second. One that was closed in a crash couldn't say so. */
const SILENT_MS = 5000;
/** Far more than a computer can connect to: only a program that has got hold of the link comes here. */
const MOST_GUESTS = 500;

type Signal = { readonly seq: number; readonly generation: number; readonly payload: GuestPeerSignal };

type Guest = {
  readonly id: string;
  readonly name: string;
  readonly tokenHash: string;
  /** The order of arrival, which the host's pages follow. */
  readonly place: number;
  state: 'waiting' | Exclude<GuestState, 'removed'>;
  generation: number;
  seenAt: number;
  toHost: Signal[];
  fromHost: Signal[];
};

/** Who opened a room, and in which signed-in browser. */
export type RoomHost = { readonly account: string; readonly browser: string };

const sizeOf = ({ payload }: Signal): number => (payload.type === 'ice' ? LONGEST_CANDIDATE : payload.sdp.length);

const memberOf = ({ id, name, generation, state }: Guest): GuestMember => ({
  id,
  name,
  generation,
  ...(state === 'waiting' && generation > 0 && { isBack: true }),
});

/** Who waits to call in, and what they and the host have to tell each other. Picture and sound never pass here. */
export class GuestRoom {
  readonly id = randomUUID();
  readonly host: RoomHost;
  readonly #now: () => number;
  readonly #guests = new Map<string, Guest>();
  /** Those who left, by the hash of their token: whoever comes back with it is the same guest, whatever name they type. */
  readonly #left = new Map<string, GuestMember>();
  #invitation = { invite: '', expiresAt: 0 };
  #hostSeenAt: number;
  #count = 0;

  constructor(host: RoomHost, now: () => number) {
    this.host = host;
    this.#now = now;
    this.#hostSeenAt = now();
  }

  /** A call that goes on outlasts its link. */
  get isAbandoned(): boolean {
    return this.#now() >= Math.max(this.#invitation.expiresAt, this.#hostSeenAt + HOST_GONE_AFTER_MS);
  }

  get hasGuests(): boolean {
    return this.#present().length > 0;
  }

  /** The earlier one admits nobody from now on. Who is in stays in. */
  newInvite(): string {
    const invite = newToken();
    this.#invitation = { invite, expiresAt: this.#now() + INVITATION_MS };
    return invite;
  }

  /** For the host's next page: the link that guests have goes on working. */
  get invite(): string {
    return this.#invitation.invite;
  }

  /** `cursor`: the last signal that the host has dealt with. `after`: the `next` of the page before; empty for signals alone. */
  poll(cursor: number, after: string | null) {
    this.#hostSeenAt = this.#now();
    const guests = this.#present();
    for (const guest of guests) guest.toHost = guest.toHost.filter(({ seq }) => seq > cursor);
    const signals = guests
      .flatMap(({ id, toHost }) => toHost.map((signal) => ({ sender: id, ...signal })))
      .sort((one, other) => one.seq - other.seq);
    const unlisted = after === '' ? [] : guests.filter(({ place }) => place > Number(after));
    return {
      guests: unlisted.slice(0, GUESTS_A_PAGE).map(memberOf),
      next: unlisted.length > GUESTS_A_PAGE ? String(unlisted[GUESTS_A_PAGE - 1]?.place) : null,
      signals: signals.slice(0, SIGNALS_A_PAGE),
      moreSignals: signals.length > SIGNALS_A_PAGE,
    };
  }

  setState(guestId: string, state: Exclude<GuestState, 'removed'>, reconnect: boolean): GuestMember {
    const guest = this.#guest(guestId);
    guest.state = state;
    if (reconnect) {
      guest.generation += 1;
      guest.toHost = [];
      guest.fromHost = [];
    }
    return memberOf(guest);
  }

  /** One who has left already is as good as removed. Who was sent away comes back as somebody else, if at all. */
  remove(guestId: string): void {
    this.#guests.delete(guestId);
    for (const [hash, { id }] of this.#left) if (id === guestId) this.#left.delete(hash);
  }

  leave(guestId: string): void {
    const guest = this.#guest(guestId);
    this.#guests.delete(guestId);
    this.#left.set(guest.tokenHash, memberOf(guest));
    const [first = ''] = this.#left.keys();
    if (this.#left.size > MOST_GUESTS) this.#left.delete(first);
  }

  signal(way: 'toHost' | 'fromHost', guestId: string, generation: unknown, payload: GuestPeerSignal): void {
    const guest = this.#guest(guestId);
    if (guest.state === 'waiting' || generation !== guest.generation) {
      throw new HttpRefusal(409, 'This connection is no longer the current one.');
    }
    const waiting = this.#present().flatMap(({ toHost, fromHost }) => [...toHost, ...fromHost]);
    const characters = waiting.reduce((sum, signal) => sum + sizeOf(signal), 0);
    if (guest[way].length >= MOST_WAITING_SIGNALS || characters >= MOST_WAITING_CHARACTERS) {
      throw new HttpRefusal(429, 'Too many connection messages are waiting.');
    }
    guest[way].push({ seq: ++this.#count, generation: guest.generation, payload });
  }

  /** `earlier`: the token that this browser was given the last time, if any. */
  join(invite: string, name: string, earlier = ''): { readonly guest: GuestMember; readonly token: string } {
    const { invite: valid, expiresAt } = this.#invitation;
    // Compared as hashes, which tell nothing by the time that it takes.
    if (hashToken(invite.toLowerCase()) !== hashToken(valid) || this.#now() >= expiresAt) {
      throw new HttpRefusal(403, 'This invitation is no longer valid. Ask the host for a new link.', {
        code: 'invitation-invalid',
      });
    }
    if (this.#present().length >= MOST_GUESTS)
      throw new HttpRefusal(429, 'This guest room is full. Try again in a minute.');
    const token = newToken();
    const hash = hashToken(earlier);
    // While another page of the same browser goes on, somebody else joins from there.
    const silent = this.#present().find((one) => one.tokenHash === hash && one.seenAt < this.#now() - SILENT_MS);
    if (silent) this.leave(silent.id);
    const { id, generation } = this.#left.get(hash) ?? { id: randomUUID(), generation: 0 };
    this.#left.delete(hash);
    const guest: Guest = {
      id,
      name,
      tokenHash: hashToken(token),
      place: ++this.#count,
      state: 'waiting',
      generation,
      seenAt: this.#now(),
      toHost: [],
      fromHost: [],
    };
    this.#guests.set(guest.id, guest);
    return { guest: memberOf(guest), token };
  }

  /** The id of the guest who was given this token on joining. */
  recognise(token: string): string {
    const hash = hashToken(token);
    const guest = this.#present().find(({ tokenHash }) => tokenHash === hash);
    if (!guest) {
      throw new HttpRefusal(403, 'You are no longer in this guest room.', { ended: true, code: 'guest-unknown' });
    }
    guest.seenAt = this.#now();
    return guest.id;
  }

  pollAsGuest(guestId: string, cursor: number) {
    const guest = this.#guest(guestId);
    guest.fromHost = guest.fromHost.filter(({ seq }) => seq > cursor);
    return { state: guest.state, generation: guest.generation, signals: guest.fromHost };
  }

  #present(): readonly Guest[] {
    const since = this.#now() - GUEST_GONE_AFTER_MS;
    for (const { id, seenAt } of this.#guests.values()) if (seenAt < since) this.leave(id);
    return [...this.#guests.values()];
  }

  #guest(id: string): Guest {
    const guest = this.#guests.get(id);
    if (!guest) throw new HttpRefusal(404, 'This guest has left.');
    return guest;
  }
}
