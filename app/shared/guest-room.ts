import { isOneOf, isRecordOf, isTextUpTo } from './check.ts';
import { asRecord, isRecord, type Loose } from './record.ts';

export const guestRoomIdPattern = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
export const guestInvitePattern = /^[0-9a-f]{64}$/i;

export const LONGEST_GUEST_NAME = 80;

/** A guest's page asks every second. One that was closed says nothing. */
export const GUEST_GONE_AFTER_MS = 60_000;

const drafts = { email: 'mailto:?subject=Corvellan%20guest%20invitation&body=', sms: 'sms:?body=' };

/** The address that opens a mail or a text message with the link in it. */
export const invitationDraft = (kind: keyof typeof drafts, link: string): string =>
  drafts[kind] + encodeURIComponent(link);

/** `preview`: backstage. `removed`: sent away by the host. */
export type GuestState = 'preview' | 'live' | 'removed';
export const isGuestState = isOneOf<GuestState>(['preview', 'live', 'removed']);

/** `generation` counts the host's attempts to connect: what was said in an earlier one no longer applies. */
export type GuestMember = {
  readonly id: string;
  readonly name: string;
  readonly generation: number;
  /** Was called before, and waits for a new call: their page has crashed, or was closed. */
  readonly isBack?: true;
};

type Description = { readonly type: 'offer' | 'answer'; readonly sdp: string };

/** What host and guest tell each other to set up their connection. */
export type GuestPeerSignal = Description | { readonly type: 'ice'; readonly candidate: Loose };

/** As JSON text. */
export const LONGEST_CANDIDATE = 2048;

const isFlat = (record: Loose) => Object.values(record).every((value) => value === null || typeof value !== 'object');
const isDescription = isRecordOf<Description>({ type: isOneOf(['offer', 'answer']), sdp: isTextUpTo(65_536) });

/** The signal without anything else that its sender put beside it. */
export function readGuestPeerSignal(value: unknown): GuestPeerSignal | undefined {
  if (isDescription(value)) return { type: value.type, sdp: value.sdp };
  const { type, candidate } = asRecord(value);
  const isCandidate =
    type === 'ice' && isRecord(candidate) && isFlat(candidate) && JSON.stringify(candidate).length <= LONGEST_CANDIDATE;
  return isCandidate ? { type, candidate } : undefined;
}
