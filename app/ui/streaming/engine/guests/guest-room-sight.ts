import type { GuestMember } from '../../../../shared/guest-room.ts';
import type { GuestLayout } from '../../model/guests.ts';
import type { GuestEntry } from './guest-entry.ts';
import type { GuestRoom } from './guest-room.ts';

/** An entry, as it was at one moment. */
export type GuestCall = Readonly<
  Pick<
    GuestEntry,
    'member' | 'state' | 'isReady' | 'live' | 'backgroundLive' | 'video' | 'stream' | 'surface' | 'colors'
  >
> & { readonly hasCamera: boolean };

export function callOf(entry: GuestEntry): GuestCall {
  const { member, state, isReady, live, backgroundLive, video, stream, surface, colors } = entry;
  const hasCamera = stream !== undefined && stream.getVideoTracks().length > 0;
  return { member, state, isReady, live, backgroundLive, video, stream, surface, colors, hasCamera };
}

/** All that the panel and the stream's picture know of the guests. It holds an invitation, and so stays out of the store. */
export type GuestRoomSight = {
  readonly room: (GuestRoom & { readonly link: string }) | undefined;
  /** Who is in the room, whether they have been called or not. */
  readonly members: readonly GuestMember[];
  readonly calls: readonly GuestCall[];
  readonly layout: GuestLayout;
  readonly service: 'answering' | 'faltering' | 'lost';
};

export const noGuestRoom: GuestRoomSight = {
  room: undefined,
  members: [],
  calls: [],
  layout: 'grid',
  service: 'answering',
};
