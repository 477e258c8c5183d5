import { isListOf, isText } from '../../../shared/check.ts';
import type { CaptureTap } from '../../../shared/multitrack.ts';
import type { AudioChannel } from '../../mixer/model/channel.ts';
import type { MixerState } from '../../mixer/model/mixer-state.ts';
import { channelRole } from '../../mixer/model/routing.ts';

export const LONGEST_TAKE_NAME = 80;
/** Pixels a second. */
export const ZOOM = { min: 5, max: 120 };
/** The playback source that isn't one stem. */
export const ALL_TRACKS = 'tracks';

/** How the recorder's panel is set. */
export type RecorderForm = {
  /** The armed tracks. One that has left the mixer counts for nothing. */
  readonly selected: readonly string[];
  readonly name: string;
  readonly tap: CaptureTap;
  readonly zoom: number;
  readonly follow: boolean;
  /** `ALL_TRACKS`, or the id of a recorded track. */
  readonly playbackSource: string;
  /** Of playback. */
  readonly loop: boolean;
  /** The next take records those bars again and again, and the song plays along. No start begins with it. */
  readonly loopTake: boolean;
  /** Beats. */
  readonly loopStart: number;
  readonly loopEnd: number;
  readonly tempo: number;
  /** The hidden passes, each by its `passKey`. */
  readonly removed: readonly string[];
};

export type RecorderChannel = Pick<AudioChannel, 'id' | 'name' | 'mode'>;

const isTrackList = isListOf(isText);

export const passKey = (trackId: string, index: number): string => `${trackId}:${index}`;

/** What can be recorded. A group carries no sound. */
export const recorderChannels = ({ channels, routing }: MixerState): readonly RecorderChannel[] => [
  ...channels
    .filter(({ id }) => channelRole(routing, id) !== 'group')
    .map(({ id, name, mode }) => ({ id, name, mode })),
  { id: 'master', name: 'Master Mix', mode: 'stereo' },
];

/** In the order of the desk, which is that of the files. */
export function armedTracks({ selected }: RecorderForm, channels: readonly RecorderChannel[]): readonly string[] {
  const armed = new Set(selected);
  return channels.map(({ id }) => id).filter((id) => armed.has(id));
}

/** `armed`: as the desk was left, if it ever was. */
export const newRecorderForm = (channels: readonly RecorderChannel[], armed: unknown): RecorderForm => ({
  selected: isTrackList(armed) ? armed : channels.slice(0, 8).map(({ id }) => id),
  name: 'Corvellan multitrack',
  tap: 'raw',
  zoom: 40,
  follow: true,
  playbackSource: ALL_TRACKS,
  loop: false,
  loopTake: false,
  loopStart: 0,
  loopEnd: 8,
  tempo: 120,
  removed: [],
});
