import {
  growingAs,
  isAnyList,
  isAnyRecord,
  isAnything,
  isFlag,
  isListOf,
  isOneOf,
  isOptional,
  isRecordLike,
  isRecordOf,
  isRecordWithEach,
  isText,
  isTextUpTo,
  isWithin,
  type Members,
  passes,
} from '../../../shared/check.ts';
import { asRecord, isRecord, type Loose } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';

export type TrackRole = 'track' | 'bus' | 'send' | 'group';

/** Linear; `pre`: taken before the source's fader. */
export type Send = { readonly level: number; readonly pre: boolean };

export type AudioBus = {
  readonly id: string;
  readonly name: string;
  /** `submix`: channels play into it; `fx`: they send to it. */
  readonly kind: 'submix' | 'fx';
  readonly level: number;
  readonly mute: boolean;
};

export type AudioGroup = Omit<AudioBus, 'kind'>;

export type ChannelRoute = {
  /** `master`, or a submix bus. */
  readonly bus: string;
  /** Empty: none. */
  readonly group: string;
  readonly sends: Readonly<Record<string, Send>>;
  readonly masterEnabled?: boolean;
  readonly role?: TrackRole;
  /** The channels that play into this one. */
  readonly receives?: Readonly<Record<string, Send>>;
};

/** Where every mixer channel goes beyond its own strip. */
export type AudioRouting = {
  readonly buses: readonly AudioBus[];
  readonly groups: readonly AudioGroup[];
  readonly channels: Readonly<Record<string, ChannelRoute>>;
};

export const emptyRouting = (): AudioRouting => ({ buses: [], groups: [], channels: {} });

export const channelRole = ({ channels }: AudioRouting, channelId: string): TrackRole =>
  channels[channelId]?.role ?? 'track';

export const trackRoleLabels: Readonly<Record<TrackRole, string>> = {
  track: 'Regular track',
  bus: 'Bus',
  send: 'Effect send / return',
  group: 'Group master',
};

export const isTrackRole = isOneOf<TrackRole>(['track', 'bus', 'send', 'group']);

export const MOST_BUSES = 64;
export const MOST_GROUPS = 128;

const defaultRoute: ChannelRoute = { bus: 'master', group: '', sends: {} };

export const channelRouteOf = ({ channels }: AudioRouting, channelId: string): ChannelRoute =>
  channels[channelId] ?? defaultRoute;

/** Whom a bus, send or group hears. A track hears its own input alone: what it received in another role waits there. */
export const receivesOf = (routing: AudioRouting, channelId: string): readonly (readonly [string, Send])[] =>
  channelRole(routing, channelId) === 'track' ? [] : Object.entries(routing.channels[channelId]?.receives ?? {});

const isLevel = isWithin(0, 2);

const group: Members<AudioGroup> = { id: isText, name: isTextUpTo(120), level: isLevel, mute: isFlag };
const isGroup = isRecordOf<AudioGroup>(group);
const isBus = isRecordOf<AudioBus>({ ...group, kind: isOneOf(['submix', 'fx']) });

const isSend = isRecordOf<Send>({ level: isLevel, pre: isFlag });
const isSends = isRecordWithEach(isSend);

/** Its sends, its role and its receives have sentences of their own. */
export const isChannelRoute = isRecordOf<ChannelRoute>({
  bus: isText,
  group: isText,
  sends: isRecordLike(isSends),
  masterEnabled: isOptional(isFlag),
  role: isAnything,
  receives: growingAs(isAnything, isSends),
});

const isRoutingFrame = isRecordOf<AudioRouting>({
  buses: growingAs(isAnyList, isListOf(isBus)),
  groups: growingAs(isAnyList, isListOf(isGroup)),
  channels: growingAs(isAnyRecord, isRecordWithEach(isChannelRoute)),
});

export function validateRouting(value: unknown): asserts value is AudioRouting {
  refuseUnless(
    isRoutingFrame(value) &&
      value.buses.length <= MOST_BUSES &&
      value.groups.length <= MOST_GROUPS &&
      Object.keys(value.channels).length <= 2048,
    'Invalid Audio routing',
  );
  const { buses, groups, channels } = value;
  const ids = new Set<string>();
  for (const one of [...buses, ...groups]) {
    refuseUnless(isGroup(one) && one.id !== '' && !ids.has(one.id), 'Invalid Audio bus/group');
    ids.add(one.id);
  }
  refuseUnless(buses.every(isBus), 'Invalid bus kind');
  const kinds = new Map(buses.map(({ id, kind }) => [id, kind]));
  const groupIds = new Set(groups.map(({ id }) => id));
  for (const [channelId, route] of Object.entries(channels)) {
    refuseUnless(
      channelId.length <= 120 &&
        isChannelRoute(route) &&
        (route.group === '' || groupIds.has(route.group)) &&
        (route.bus === 'master' || kinds.get(route.bus) === 'submix'),
      'Invalid channel route',
    );
    for (const [busId, send] of Object.entries(route.sends)) {
      refuseUnless(kinds.get(busId) === 'fx' && isSend(send), 'Invalid effect send');
    }
  }
  checkRoutingLoops(channels);
}

export const isRouting = passes<AudioRouting>(validateRouting, isRoutingFrame);

/** A channel that hears itself, directly or through others, would howl. */
function checkRoutingLoops(channels: Loose): void {
  const path = new Set<string>();
  const finished = new Set<string>();

  function visit(channelId: string): void {
    refuseUnless(!path.has(channelId), 'Audio routing loop: choose another source');
    if (finished.has(channelId)) return;
    path.add(channelId);
    const { role, receives = {} } = asRecord(channels[channelId]);
    refuseUnless(role === undefined || isTrackRole(role), 'Invalid track role');
    refuseUnless(isRecord(receives) && Object.keys(receives).length <= 2048, 'Invalid receives');
    for (const [source, receive] of Object.entries(receives)) {
      refuseUnless(source.length >= 1 && source.length <= 120 && isSend(receive), 'Invalid receive');
      visit(source);
    }
    path.delete(channelId);
    finished.add(channelId);
  }
  for (const channelId of Object.keys(channels)) visit(channelId);
}
