import { isFlag, isOneOf, isText, isWithin } from '../../../shared/check.ts';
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

export const receivesOf = (routing: AudioRouting, channelId: string): readonly (readonly [string, Send])[] =>
  Object.entries(routing.channels[channelId]?.receives ?? {});

const isLevel = isWithin(0, 2);

export function validateRouting(value: unknown): asserts value is AudioRouting {
  const { buses, groups, channels } = asRecord(value);
  refuseUnless(
    Array.isArray(buses) &&
      Array.isArray(groups) &&
      isRecord(channels) &&
      buses.length <= MOST_BUSES &&
      groups.length <= MOST_GROUPS &&
      Object.keys(channels).length <= 2048,
    'Invalid Audio routing',
  );
  const ids = new Set<unknown>();
  for (const { id, name, level, mute } of [...buses, ...groups].map(asRecord)) {
    const sound = isText(id) && id !== '' && !ids.has(id) && isText(name) && name.length <= 120;
    refuseUnless(sound && isLevel(level) && isFlag(mute), 'Invalid Audio bus/group');
    ids.add(id);
  }
  const kinds = new Map(buses.map((bus) => [asRecord(bus).id, asRecord(bus).kind]));
  refuseUnless(
    [...kinds.values()].every((kind) => kind === 'submix' || kind === 'fx'),
    'Invalid bus kind',
  );
  const groupIds = new Set(groups.map((group) => asRecord(group).id));
  for (const [channelId, route] of Object.entries(channels)) {
    const { masterEnabled, group, bus, sends } = asRecord(route);
    refuseUnless(
      channelId.length <= 120 &&
        isRecord(route) &&
        (masterEnabled === undefined || isFlag(masterEnabled)) &&
        (group === '' || groupIds.has(group)) &&
        (bus === 'master' || kinds.get(bus) === 'submix') &&
        isRecord(sends),
      'Invalid channel route',
    );
    for (const [busId, send] of Object.entries(sends)) {
      refuseUnless(kinds.get(busId) === 'fx' && isSend(send), 'Invalid effect send');
    }
  }
  checkRoutingLoops(channels);
}

const isSend = (value: unknown): boolean => isLevel(asRecord(value).level) && isFlag(asRecord(value).pre);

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
