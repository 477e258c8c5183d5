import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import type { Moment, Operation, Outcome } from '../../shell/operation.ts';
import {
  type AudioChannel,
  buildChannelList,
  defaultAudioChannel,
  flatChannel,
  MOST_CHANNELS,
} from '../model/channel.ts';
import { channelOf, effectsOf, type MixerState } from '../model/mixer-state.ts';
import { channelRole, type TrackRole } from '../model/routing.ts';
import {
  duplicateRoute,
  removeChannelRoute,
  restoreRoute,
  routeTracksToNew,
  setTrackRole,
} from '../model/routing-edits.ts';
import { givingVoice, keepingSilence, newlyMuted } from '../model/signal-flow.ts';
import { insertTrackSet, type TrackSet } from '../model/track-set.ts';
import { changeMixer } from './change-mixer.ts';
import { copyOf, withEffects, withoutEffects } from './strip-effects.ts';

const LIMIT = 'Mixer track limit reached';

const defaultNames: Readonly<Record<TrackRole, string>> = {
  track: 'Track',
  bus: 'Bus',
  send: 'Effect send',
  group: 'Group master',
};

export const isFull = ({ channels }: MixerState): boolean => channels.length >= MOST_CHANNELS;

/** Channels, routes and chains change together or not at all. */
function whole(failure: string, step: () => Outcome): Outcome {
  try {
    return step();
  } catch (problem) {
    if (problem instanceof Refusal) return { say: failure + problem.message };
    throw problem;
  }
}

function newChannel({ channels }: MixerState, moment: Moment, role: TrackRole, name = ''): AudioChannel {
  const channel = defaultAudioChannel(channels.length);
  return {
    ...(role === 'track' ? channel : flatChannel(channel)),
    id: moment.newId('audio-channel'),
    name: name || `${defaultNames[role]} ${channels.length + 1}`,
    inputSource: 'none',
    inputIndex: 0,
    armed: true,
    mode: 'stereo',
  };
}

const withChannel = (mixer: MixerState, channel: AudioChannel, place = mixer.channels.length): MixerState => ({
  ...mixer,
  channels: mixer.channels.toSpliced(place, 0, channel),
  selectedChannelId: channel.id,
});

const unlinked = ({ linkedTo: _, ...channel }: AudioChannel): AudioChannel => channel;

export function withoutChannels(mixer: MixerState, ids: readonly string[]): MixerState {
  const gone = new Set<string | undefined>(ids);
  const channels = mixer.channels
    .filter(({ id }) => !gone.has(id))
    .map((channel) => (gone.has(channel.linkedTo) ? unlinked(channel) : channel));
  const routing = removeChannelRoute(mixer.routing, ...ids);
  return {
    ...withoutEffects(mixer, ...ids),
    channels: keepingSilence(mixer, { channels, routing }),
    routing,
    selectedChannelId: gone.has(mixer.selectedChannelId) ? (channels[0]?.id ?? '') : mixer.selectedChannelId,
  };
}

type Anchor = { readonly id: string; readonly side: 'left' | 'right' };

export const addMixerTrack: Operation<[role: TrackRole, name?: string, anchor?: Anchor]> = (
  state,
  moment,
  role,
  name,
  anchor,
) =>
  whole('', () => {
    const { mixer } = state;
    if (isFull(mixer)) return {};
    const channel = newChannel(mixer, moment, role, name);
    const beside = mixer.channels.findIndex(({ id }) => id === anchor?.id);
    return changeMixer(state, moment, {
      ...withChannel(mixer, channel, beside < 0 ? undefined : beside + Number(anchor?.side === 'right')),
      routing: setTrackRole(mixer.routing, channel.id, role),
    });
  });

/** One that the program needs, unless it is there, and while there is room. What the operator has selected stays so. */
export const addChannel: Operation<[settings: Partial<AudioChannel> & Pick<AudioChannel, 'id'>]> = (
  state,
  moment,
  settings,
) => {
  const { mixer } = state;
  const { id, name } = settings;
  if (isFull(mixer) || channelOf(mixer, id)) return {};
  return changeMixer(state, moment, {
    channels: [...mixer.channels, { ...newChannel(mixer, moment, 'track', name), ...settings }],
    // One that comes back finds its old way.
    routing: mixer.routing.channels[id] ? mixer.routing : setTrackRole(mixer.routing, id, 'track'),
  });
};

/** For a track of the song. It is the selected channel afterwards. */
export const addInstrumentTrack: Operation<[name: string]> = (state, moment, name) => {
  const { mixer } = state;
  refuseUnless(!isFull(mixer), LIMIT);
  const channel = { ...flatChannel(newChannel(mixer, moment, 'track', name)), fader: 0.8 };
  return changeMixer(state, moment, {
    ...withChannel(mixer, channel),
    routing: setTrackRole(mixer.routing, channel.id, 'track'),
  });
};

/** Never takes one away. */
export const growChannelList: Operation<[count: number]> = (state, moment, count) => {
  const { channels } = state.mixer;
  return changeMixer(state, moment, {
    channels: buildChannelList(Math.max(count, channels.length), channels, moment.newId),
  });
};

/** The copy is muted: on the same microphone it would double the level in the room. */
export const duplicateMixerTrack: Operation<[id: string]> = (state, moment, id) =>
  whole('Could not duplicate track: ', () => {
    const { mixer } = state;
    const source = channelOf(mixer, id);
    if (!source || isFull(mixer)) return {};
    const mute = channelRole(mixer.routing, id) !== 'group';
    const copy = {
      ...unlinked(source),
      ...{ id: moment.newId('audio-channel'), name: `${source.name} Copy`, solo: false, monitor: false, mute },
    };
    const placed = withChannel(mixer, copy, mixer.channels.indexOf(source) + 1);
    return {
      ...changeMixer(state, moment, {
        ...withEffects(placed, copy.id, copyOf(effectsOf(mixer, id), moment)),
        routing: duplicateRoute(mixer.routing, id, copy.id),
      }),
      say: `${copy.name} created${mute ? ' (muted)' : ''}`,
    };
  });

export const deleteMixerTrack: Operation<[id: string]> = (state, moment, id) =>
  whole('Could not delete track: ', () => {
    const { mixer } = state;
    const channel = channelOf(mixer, id);
    if (!channel || mixer.channels.length === 1) return {};
    const index = mixer.channels.indexOf(channel);
    const deletedTrack = { ...effectsOf(mixer, id), channel, index, routing: mixer.routing };
    const left = withoutChannels(mixer, [id]);
    const mutedWith = { ...mixer.mutedWith, [id]: newlyMuted(mixer.channels, left.channels) };
    return {
      ...changeMixer(state, moment, { ...left, deletedTrack, mutedWith }),
      say: `${channel.name} deleted. Right-click Audio space to undo.`,
    };
  });

/** Its solo doesn't come back: it would silence everybody else. */
export const restoreDeletedTrack: Operation = (state, moment) =>
  whole('Could not restore track: ', () => {
    const { mixer } = state;
    if (!mixer.deletedTrack) return {};
    const { channel, index, routing } = mixer.deletedTrack;
    refuseUnless(!channelOf(mixer, channel.id), 'Track ID already exists');
    refuseUnless(!isFull(mixer), LIMIT);
    const restored = withChannel(mixer, { ...channel, solo: false }, index);
    const layout = { channels: restored.channels, routing: restoreRoute(mixer.routing, routing, channel.id) };
    return {
      ...changeMixer(state, moment, {
        ...withEffects(restored, channel.id, mixer.deletedTrack),
        ...layout,
        channels: givingVoice(mixer.mutedWith[channel.id] ?? [], layout),
        mutedWith: { ...mixer.mutedWith, [channel.id]: [] },
        deletedTrack: null,
      }),
      say: `${channel.name} restored`,
    };
  });

export const groupSelectedChannels: Operation<[ids: readonly string[], role: 'bus' | 'group']> = (
  state,
  moment,
  ids,
  role,
) =>
  whole('', () => {
    const { mixer } = state;
    if (isFull(mixer)) return {};
    refuseUnless(
      ids.every((id) => channelOf(mixer, id)),
      'Selection changed; select the channels again',
    );
    const channel = { ...newChannel(mixer, moment, role), fader: 1 };
    return {
      ...changeMixer(state, moment, {
        ...withChannel(mixer, channel),
        routing: routeTracksToNew(mixer.routing, ids, channel.id, role),
        selection: { ids: [channel.id], anchor: channel.id },
      }),
      say: `${channel.name} created for ${ids.length} channels`,
    };
  });

export const deleteSelectedChannels: Operation<[ids: readonly string[]]> = (state, moment, ids) =>
  whole('Could not delete selection: ', () => {
    const left = withoutChannels(state.mixer, ids);
    if (left.channels.length === 0) return {};
    return {
      ...changeMixer(state, moment, { ...left, selection: { ids: [], anchor: '' }, deletedTrack: null }),
      say: `${ids.length} tracks deleted`,
    };
  });

/** Fails with a sentence, for the dialog. */
export const addTrackSet: Operation<[set: TrackSet]> = (state, moment, set) => {
  const { mixer } = state;
  const { added, routing } = insertTrackSet(set, mixer.routing, mixer.channels.length, moment.newId);
  const ids = added.map(({ channel }) => channel.id);
  const [first = ''] = ids;
  return {
    ...changeMixer(state, moment, {
      ...added.reduce((soFar, { channel, strip }) => withEffects(soFar, channel.id, copyOf(strip, moment)), mixer),
      channels: [...mixer.channels, ...added.map(({ channel }) => channel)],
      routing,
      selectedChannelId: first,
      selection: { ids, anchor: first },
    }),
    say: `${set.name} added: ${ids.length} channels. Choose their inputs to use them.`,
  };
};
