import { isFlag, isListOf, isOneOf, isRecordOf, isText, isTextUpTo, passes } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type AudioChannel, defaultAudioChannel, MOST_CHANNELS } from './channel.ts';
import { effectsOf, type MixerState } from './mixer-state.ts';
import { type AudioRouting, type ChannelRoute, channelRouteOf, isChannelRoute, validateRouting } from './routing.ts';
import { withRoutes } from './routing-edits.ts';
import { receiversOf } from './signal-flow.ts';
import {
  type ChannelStripPreset,
  captureStripPreset,
  isLibraryRecord,
  isStripPreset,
  validateStripPreset,
  withStripSettings,
} from './strip-preset.ts';

export type TrackSetChannel = Pick<AudioChannel, 'name' | 'mode' | 'mute'> & {
  /** What the set's receives call it. */
  readonly key: string;
  readonly strip: ChannelStripPreset;
  readonly route: ChannelRoute;
};

/** Channels with their strips and the receives between them, for any project. */
export type TrackSet = {
  readonly version: 1;
  readonly id: string;
  readonly name: string;
  readonly tracks: readonly TrackSetChannel[];
};

export function validateTrackSet(value: unknown): asserts value is TrackSet {
  const { tracks } = asRecord(value);
  refuseUnless(
    isLibraryRecord(asRecord(value)) && Array.isArray(tracks) && tracks.length > 0 && tracks.length <= MOST_CHANNELS,
    'Invalid Track Set',
  );
  const routes = new Map<string, unknown>();
  for (const { key, name, mode, mute, strip, route } of tracks.map(asRecord)) {
    const isNamed = isTextUpTo(120)(name) && (mode === 'mono' || mode === 'stereo') && isFlag(mute);
    refuseUnless(isText(key) && key !== '' && !routes.has(key) && isNamed, 'Invalid Track Set channel');
    validateStripPreset(strip);
    const { bus, group, sends } = asRecord(route);
    refuseUnless(
      strip.scope === 'channel' && bus === 'master' && group === '' && Object.keys(asRecord(sends)).length === 0,
      'Invalid Track Set routing',
    );
    routes.set(key, route);
  }
  const sources = [...routes.values()].flatMap((route) => Object.keys(asRecord(asRecord(route).receives)));
  refuseUnless(
    sources.every((key) => routes.has(key)),
    'Track Set contains an external route',
  );
  validateRouting({ buses: [], groups: [], channels: Object.fromEntries(routes) });
}

const isTrack = isRecordOf<TrackSetChannel>({
  key: isText,
  name: isText,
  mode: isOneOf(['mono', 'stereo']),
  mute: isFlag,
  strip: isStripPreset,
  route: isChannelRoute,
});

export const isTrackSet = passes<TrackSet>(
  validateTrackSet,
  isRecordOf<TrackSet>({ version: isOneOf([1]), id: isText, name: isText, tracks: isListOf(isTrack) }),
);

/** Under their new names. Those without one are left behind. */
const renamed = ({ receives = {} }: ChannelRoute, names: ReadonlyMap<string, string>): ChannelRoute['receives'] =>
  Object.fromEntries(
    Object.entries(receives).flatMap(([source, receive]) => (names.has(source) ? [[names.get(source), receive]] : [])),
  );

export function captureTrackSet(
  name: string,
  channelIds: readonly string[],
  mixer: MixerState,
  newId: () => string,
): TrackSet {
  const channels = mixer.channels.filter(({ id }) => channelIds.includes(id));
  refuseUnless(
    channels.length > 0 && channels.length === channelIds.length,
    'Selection changed; select the channels again',
  );
  const keys = new Map(channels.map(({ id }, place) => [id, `track-${place}`]));
  const buses = receiversOf(mixer.routing, keys.keys(), 'bus');
  const tracks = channels.map((channel) => {
    const route = channelRouteOf(mixer.routing, channel.id);
    const { role = 'track', masterEnabled } = route;
    // Without its bus it must reach the master, or it would arrive unheard.
    const direct = buses.has(channel.id) && masterEnabled !== undefined && { masterEnabled };
    return {
      key: keys.get(channel.id),
      name: channel.name,
      mode: channel.mode,
      mute: channel.mute,
      strip: captureStripPreset(newId(), channel.name, channel, effectsOf(mixer, channel.id)),
      route: { bus: 'master', group: '', sends: {}, role, receives: renamed(route, keys), ...direct },
    };
  });
  const set = { version: 1, id: newId(), name: name.trim(), tracks };
  validateTrackSet(set);
  return set;
}

/** Its tracks arrive without an input and unarmed; its buses are open. */
export function insertTrackSet(set: TrackSet, routing: AudioRouting, channelCount: number, newId: () => string) {
  refuseUnless(channelCount + set.tracks.length <= MOST_CHANNELS, 'Not enough available mixer channels');
  const added = set.tracks.map((track, place) => {
    const { name, mode, mute, strip, route } = track;
    const channel: AudioChannel = {
      ...withStripSettings(defaultAudioChannel(channelCount + place), strip.settings),
      ...{ id: `audio-channel-${newId()}`, name, mode, mute, inputSource: 'none', inputIndex: 0 },
      armed: (route.role ?? 'track') !== 'track',
    };
    return { ...track, channel };
  });
  const ids = new Map(added.map(({ key, channel }) => [key, channel.id]));
  const routes = added.map(({ channel, route }) => [channel.id, { ...route, receives: renamed(route, ids) }]);
  return { added, routing: withRoutes(routing, Object.fromEntries(routes)) };
}
