import { guestInvitePattern, guestRoomIdPattern } from '../../../../shared/guest-room.ts';
import type { NetworkReach } from '../../../../shared/network-reach.ts';
import type { Loose } from '../../../../shared/record.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { askRelay } from '../../../shell/engine/ask-relay.ts';

const PATIENCE_MS = 10_000;

export function guestRoomRequest<Reply = Loose>(
  fetch: typeof globalThis.fetch,
  message: Loose & { readonly action: string },
): Promise<Reply> {
  const signal = AbortSignal.timeout(PATIENCE_MS);
  return askRelay(fetch, { path: '/api/guest-room', message, signal, failure: 'Guest request failed' });
}

/** As the service opens it. */
export type GuestRoom = {
  readonly id: string;
  readonly invite: string;
  readonly iceServers: RTCIceServer[];
  /** One of those servers carries a call that finds no direct way. */
  readonly relay: boolean;
  readonly reach: NetworkReach;
};

export type GuestInvite = { readonly room: string; readonly invite: string };

/** Also reads the older form of the link, with room and invitation apart. */
export function parseGuestInvite(address: string): GuestInvite | undefined {
  if (!URL.canParse(address)) return undefined;
  const { searchParams: query, hash } = new URL(address);
  const apart = [query.get('room'), new URLSearchParams(hash.slice(1)).get('invite') ?? query.get('invite')];
  const [room, invite, ...rest] = query.get('join')?.split('.') ?? apart;
  if (!room || !invite || rest.length > 0) return undefined;
  return guestRoomIdPattern.test(room) && guestInvitePattern.test(invite) ? { room, invite } : undefined;
}

export function guestInviteUrl(origin: string, { room, invite }: GuestInvite): string {
  const link = new URL('/guest', origin);
  // Elsewhere a browser gives a page neither camera nor microphone.
  const isSecure = link.protocol === 'https:' || ['localhost', '127.0.0.1'].includes(link.hostname);
  refuseUnless(isSecure, 'Guest invitations require HTTPS');
  link.searchParams.set('join', `${room}.${invite}`);
  refuseUnless(parseGuestInvite(link.href) !== undefined, 'Invalid guest invitation');
  return link.href;
}
