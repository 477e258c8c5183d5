import { guestInvitePattern, guestRoomIdPattern } from '../../../shared/guest-room.ts';
import { asRecord, type Loose } from '../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { said } from '../../shell/engine/ask-service.ts';

const PATIENCE_MS = 10_000;

export class GuestRoomRefusal extends Refusal {
  /** The room no longer exists: asking again is of no use. */
  readonly ended: boolean;

  constructor(sentence: string, ended: boolean) {
    super(sentence);
    this.ended = ended;
  }

  /** A refusal is known by its name alone, which every other one has too. */
  static override [Symbol.hasInstance](value: unknown): value is GuestRoomRefusal {
    return value instanceof Refusal && 'ended' in value;
  }
}

export async function guestRoomRequest(
  fetch: typeof globalThis.fetch,
  request: Loose & { readonly action: string },
): Promise<Loose> {
  const response = await fetch('/api/guest-room', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(request),
    cache: 'no-store',
    signal: AbortSignal.timeout(PATIENCE_MS),
  });
  const reply = asRecord(await response.json());
  if (!response.ok) throw new GuestRoomRefusal(said(reply.error, 'Guest request failed'), reply.ended === true);
  return reply;
}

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

export function guestInviteUrl(pageAddress: string, { room, invite }: GuestInvite): string {
  const link = new URL('/guest', pageAddress);
  // Elsewhere a browser gives a page neither camera nor microphone.
  const isSecure = link.protocol === 'https:' || ['localhost', '127.0.0.1'].includes(link.hostname);
  refuseUnless(isSecure, 'Guest invitations require HTTPS');
  link.searchParams.set('join', `${room}.${invite}`);
  refuseUnless(parseGuestInvite(link.href) !== undefined, 'Invalid guest invitation');
  return link.href;
}
