import { isOneOf, isOptional, isRecordOf, isTextLike, isTextUpTo, isWholeWithin } from './check.ts';
import type { RemoteScope } from './remote-command.ts';
import type { RemoteStateSnapshot } from './remote-state.ts';

// Phone and computer never speak to each other. Both post to the service, which relays.

export const REMOTE_CONTROL_PATH = '/api/remote-control';

export type RemoteHostSession = { readonly id: string; readonly hostToken: string; readonly joinToken: string };

/** `scopes` is the JSON text of a list of scopes. */
export type RemoteDevice = {
  readonly id: string;
  readonly name: string;
  readonly approved: boolean;
  readonly scopes: string;
};

export type PendingRemoteCommand = {
  readonly id: string;
  readonly device_id: string;
  /** JSON text. */
  readonly command: string;
  /** How much longer it may wait. After that it must not run. */
  readonly remainingMs: number;
};

/** A picture or a video that a phone has sent. */
export type RemoteMediaFile = {
  /** A UUID. */
  readonly id: string;
  readonly name: string;
  readonly contentType: string;
  /** Bytes. */
  readonly size: number;
  readonly parts: number;
  readonly target: 'home-logo' | 'away-logo' | 'background' | 'layer';
  /** The scoreboard that a logo is for. */
  readonly layerId?: string;
};

export const MEDIA_PART_BYTES = 512 * 1024;

export const isRemoteMediaFile = isRecordOf<Omit<RemoteMediaFile, 'parts'>>({
  id: isTextLike(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/),
  name: isTextUpTo(200),
  contentType: isTextLike(/^(image\/(jpeg|png|gif|webp|avif)|video\/(mp4|quicktime|webm))$/),
  size: isWholeWithin(16, 100 * 2 ** 20),
  target: isOneOf(['home-logo', 'away-logo', 'background', 'layer']),
  layerId: isOptional(isTextUpTo(160)),
});

type InSession =
  | { readonly action: 'invite' | 'close' | 'media-list' }
  | { readonly action: 'host-poll'; readonly state?: RemoteStateSnapshot }
  | { readonly action: 'ack'; readonly id: string; readonly ok: boolean; readonly message: string }
  | { readonly action: 'approve'; readonly device: string; readonly scopes: readonly RemoteScope[] }
  | { readonly action: 'revoke'; readonly device: string }
  | { readonly action: 'media-read'; readonly id: string; readonly part: number }
  | { readonly action: 'media-status' | 'media-saved' | 'media-failed'; readonly id: string };

/** What the computer sends. */
export type RemoteControlMessage =
  { readonly action: 'create' } | (InSession & { readonly session: string; readonly hostToken: string });

type Replies = {
  readonly create: RemoteHostSession;
  readonly invite: Pick<RemoteHostSession, 'joinToken'>;
  readonly 'host-poll': {
    readonly devices: readonly RemoteDevice[];
    readonly commands: readonly PendingRemoteCommand[];
    /** The service has started anew: the next poll must carry the state, changed or not. */
    readonly needsState: boolean;
  };
  readonly 'media-list': { readonly files: readonly RemoteMediaFile[] };
  /** Base64, and the hexadecimal digest of the bytes that it stands for. */
  readonly 'media-read': { readonly data: string; readonly sha256: string };
};

export type RemoteControlReply<Action> = Action extends keyof Replies ? Replies[Action] : unknown;
