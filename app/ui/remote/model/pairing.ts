import { isListOf, isNumber, isRecordOf, isText, readAs } from '../../../shared/check.ts';
import { isRemoteScope, type RemoteScope } from '../../../shared/remote-command.ts';
import type { RemoteDevice, RemoteHostSession } from '../../../shared/remote-relay.ts';

/** The session as the computer keeps it between two starts. */
export type KeptSession = RemoteHostSession & {
  /** When its link stops admitting phones. */
  readonly linkEndsAt: number;
  /** Phones that were sent away here, until the service no longer lists them. */
  readonly revoked: readonly string[];
};

const isKeptSession = isRecordOf<KeptSession>({
  id: isText,
  hostToken: isText,
  joinToken: isText,
  linkEndsAt: isNumber,
  revoked: isListOf(isText),
});

function parsed(json: unknown): unknown {
  try {
    return JSON.parse(String(json));
  } catch {
    return undefined;
  }
}

export const readSession = (json: unknown): KeptSession | undefined => readAs(isKeptSession, parsed(json));

export const scopesOf = ({ scopes }: RemoteDevice): readonly RemoteScope[] =>
  [parsed(scopes)].flat().filter(isRemoteScope);

export type Invitation = { readonly session: string; readonly joinToken: string };

/** The secret stands in the fragment, which a browser sends to nobody. */
export const pairingLink = (origin: string, { id, joinToken }: RemoteHostSession): string =>
  `${origin}/remote#join=${id}.${joinToken}`;

export function invitationIn(fragment: string): Invitation | undefined {
  const [, session, joinToken] = /^#join=([\w-]+)\.(\w+)$/.exec(fragment) ?? [];
  return session && joinToken ? { session, joinToken } : undefined;
}

/** What a phone keeps, and shows with every request. */
export type Pairing = { readonly session: string; readonly device: string; readonly deviceToken: string };

export const isPairing = isRecordOf<Pairing>({ session: isText, device: isText, deviceToken: isText });
