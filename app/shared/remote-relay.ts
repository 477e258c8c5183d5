import { isOneOf, isOptional, isRecordOf, isText, isTextLike, isTextUpTo, isWholeWithin } from './check.ts';
import type { NetworkReach } from './network-reach.ts';
import type { RemoteScope } from './remote-command.ts';
import type { RemoteStateSnapshot } from './remote-state.ts';

// Phone and computer never speak to each other. Both post to the service, which relays.

export const REMOTE_CONTROL_PATH = '/api/remote-control';

/** For so long a pairing link admits phones. */
export const INVITATION_MS = 10 * 60_000;
/** From the look at the phone to the computer. A TAKE that arrives later than this is no longer the one that was meant. */
export const COMMAND_LIFETIME_MS = 8000;

export const COMMAND_EXPIRED = 'Command expired; nothing replayed';
export const COMMAND_UNKNOWN = 'The action may have applied. Check the computer before retrying.';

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

/** What phones may send, each with the end of its file's name. */
export const remoteMediaTypes = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/avif': 'avif',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
} as const;
export type RemoteMediaType = keyof typeof remoteMediaTypes;

export const isRemoteMediaType = (value: unknown): value is RemoteMediaType =>
  isText(value) && Object.hasOwn(remoteMediaTypes, value);
export const isRemoteMediaSize = isWholeWithin(16, 100 * 2 ** 20);

/** A picture or a video that a phone has sent. */
export type RemoteMediaFile = {
  /** A UUID. */
  readonly id: string;
  readonly name: string;
  readonly contentType: RemoteMediaType;
  /** Bytes. */
  readonly size: number;
  readonly parts: number;
  readonly target: 'home-logo' | 'away-logo' | 'background' | 'layer';
  /** The scoreboard that a logo is for. */
  readonly layerId?: string;
};

/** Such a file, once the host keeps it. */
export type RemoteMediaAsset = Pick<RemoteMediaFile, 'id' | 'name' | 'contentType' | 'size'> & {
  readonly key: string;
  readonly url: string;
  readonly sha256: string;
  /** ISO 8601. */
  readonly uploadedAt: string;
};

export const MEDIA_PART_BYTES = 512 * 1024;

export const isRemoteMediaFile = isRecordOf<Omit<RemoteMediaFile, 'parts'>>({
  id: isTextLike(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/),
  name: isTextUpTo(200),
  contentType: isRemoteMediaType,
  size: isRemoteMediaSize,
  target: isOneOf(['home-logo', 'away-logo', 'background', 'layer']),
  layerId: isOptional(isTextUpTo(160)),
});

type InSession =
  | { readonly action: 'invite' | 'close' | 'media-list' }
  | { readonly action: 'host-poll'; readonly state?: RemoteStateSnapshot }
  | {
      readonly action: 'ack';
      readonly id: string;
      readonly ok: boolean;
      readonly message: string;
      /** What the command left: its phone must not go on from the state before it. */
      readonly state?: RemoteStateSnapshot;
    }
  | { readonly action: 'approve'; readonly device: string; readonly scopes: readonly RemoteScope[] }
  | { readonly action: 'revoke'; readonly device: string }
  | { readonly action: 'media-read'; readonly id: string; readonly part: number }
  | { readonly action: 'media-status' | 'media-saved' | 'media-failed'; readonly id: string };

export type RemoteCredentials = { readonly session: string; readonly hostToken: string };

/** What the computer sends. */
export type RemoteControlMessage = { readonly action: 'create' } | (InSession & RemoteCredentials);

type Replies = {
  readonly create: RemoteHostSession;
  readonly invite: Pick<RemoteHostSession, 'joinToken'>;
  readonly 'host-poll': {
    readonly devices: readonly RemoteDevice[];
    readonly commands: readonly PendingRemoteCommand[];
    /** The service has started anew: the next poll must carry the state, changed or not. */
    readonly needsState: boolean;
    readonly reach: NetworkReach;
  };
  readonly 'media-list': { readonly files: readonly RemoteMediaFile[] };
  /** Base64, and the hexadecimal digest of the bytes that it stands for. */
  readonly 'media-read': { readonly data: string; readonly sha256: string };
};

/** What became of a command or a file that a phone sent. */
export type PhoneResult = { readonly id: string; readonly ok: boolean; readonly message: string };

export type PhonePollReply = {
  /** None until the phone is approved. */
  readonly scopes: readonly RemoteScope[];
  /** Whether the computer polls. */
  readonly connected: boolean;
  /** Absent when the phone has named its tag as `known`. */
  readonly state?: RemoteStateSnapshot;
  readonly stateTag: string;
  /** The name of the queue that takes its commands, a full stop, and the time. */
  readonly ticket: string;
  readonly results: readonly PhoneResult[];
};

export type RemoteControlReply<Action> = Action extends keyof Replies ? Replies[Action] : unknown;
