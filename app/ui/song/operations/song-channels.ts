import { sameContent } from '../../../shared/keep.ts';
import { type AudioChannel, inputOf } from '../../mixer/model/channel.ts';
import { channelOf, effectsOf, type MixerState } from '../../mixer/model/mixer-state.ts';
import { channelRole } from '../../mixer/model/routing.ts';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import { takeChannelInput, updateAudioChannel } from '../../mixer/operations/channels.ts';
import { applyStripPreset, withEffects } from '../../mixer/operations/strip-effects.ts';
import { addChannel, addInstrumentTrack, deleteSelectedChannels } from '../../mixer/operations/tracks.ts';
import type { Operation } from '../../shell/operation.ts';
import type { SongArrangement } from '../model/arrangement.ts';
import type { SongStrip } from '../model/song-package.ts';

/** Mixers all begin with the same ids: such a one doesn't tell whose channel it is. */
const isEverywhere = (id: string): boolean => /^audio-channel-\d+$/.test(id);

/** Where that other state of the song has the track. Clips keep their ids wherever a song goes. */
function seatIn({ clips, tracks }: SongArrangement, song: SongArrangement, trackId: string): string | undefined {
  const home = new Map(song.clips.map(({ id, track }) => [id, track]));
  const shared = clips.filter(({ id }) => home.has(id));
  const seat = shared.find(({ id }) => home.get(id) === trackId)?.track;
  // Recorded on this very desk: a track without clips stands where it stood.
  const isFromHere = shared.every(({ id, track }) => home.get(id) === track);
  return seat ?? (isFromHere && tracks[trackId] ? trackId : undefined);
}

/** The channels on which the song was made or opened before, by its tracks. Any other channel is somebody else's. */
function findSeats(
  { channels, routing }: MixerState,
  song: SongArrangement,
  strips: readonly SongStrip[],
  known: readonly SongArrangement[],
): ReadonlyMap<string, string> {
  const clipIds = new Set(song.clips.map(({ id }) => id));
  const states = known.filter(({ clips }) => clips.some(({ id }) => clipIds.has(id)));
  const seats = new Map<string, string>();
  const free = new Map(channels.filter(({ id }) => channelRole(routing, id) !== 'group').map((one) => [one.id, one]));
  for (const trackId of Object.keys(song.tracks)) {
    const strip = strips.find(({ id }) => id === trackId);
    const find = (ids: readonly string[], fits: (hasName: boolean, hasInput: boolean) => boolean) =>
      ids.find((id) => {
        const channel = free.get(id);
        return channel && fits(!strip || strip.name === channel.name, channel.inputSource !== 'none');
      });
    const certain = [
      ...states.flatMap((one) => seatIn(one, song, trackId) ?? []),
      ...(isEverywhere(trackId) ? [] : [trackId]),
    ];
    const seat =
      // With another name and a microphone, it is the pastor's by now.
      find(certain, (hasName, hasInput) => hasName || !hasInput) ??
      find(
        states.flatMap(({ tracks }) => Object.keys(tracks)),
        (hasName, hasInput) => hasName && !hasInput,
      );
    if (!seat) continue;
    seats.set(trackId, seat);
    free.delete(seat);
  }
  return seats;
}

/** Opening a song opens no microphone. */
const inputFor = (channel: AudioChannel, { mode }: SongStrip) => ({
  ...inputOf(channel),
  mode,
  armed: channel.armed || channel.inputSource === 'none',
});

/**
 * Gives each track of a song from a package its channel and its strip, all or none. `known`: the songs of this desk, the
 * newest first. `seated` hears each track's channel.
 */
export const seatSong: Operation<
  [
    song: SongArrangement,
    strips: readonly SongStrip[],
    known: readonly SongArrangement[],
    seated: (trackId: string, channelId: string) => void,
  ]
> = (before, moment, song, strips, known, seated) => {
  const seats = findSeats(before.mixer, song, strips, known);
  let state = before;
  const apply = <A extends readonly unknown[]>(operation: Operation<A>, ...args: A): void => {
    state = operation(state, moment, ...args).state ?? state;
  };
  for (const [trackId, { kind }] of Object.entries(song.tracks)) {
    const strip = strips.find(({ id }) => id === trackId);
    const seat = seats.get(trackId);
    if (!seat) apply(addInstrumentTrack, strip?.name ?? `Imported ${kind}`);
    const id = seat ?? state.mixer.selectedChannelId;
    seated(trackId, id);
    const channel = channelOf(state.mixer, id);
    if (!strip || !channel) continue;
    apply(applyStripPreset, id, strip.preset);
    apply(updateAudioChannel, id, { name: strip.name });
    apply(takeChannelInput, id, inputOf(channel), inputFor(channel, strip));
  }
  return { state };
};

/**
 * Brings the strips that differ between two states of the desk from the one to the other: for a song that is taken back,
 * or comes again. What a hand has changed since stays.
 */
export const stepStrips: Operation<[from: MixerState, to: MixerState]> = (before, moment, from, to) => {
  let state = before;
  const apply = <A extends readonly unknown[]>(operation: Operation<A>, ...args: A): void => {
    state = operation(state, moment, ...args).state ?? state;
  };
  const isNew = ({ id }: AudioChannel) => !channelOf(from, id);
  // Somebody may sing into it by now, or a take record it.
  const isGone = ({ id, inputSource }: AudioChannel) =>
    channelOf(from, id) !== undefined &&
    !channelOf(to, id) &&
    inputSource === 'none' &&
    !before.mixer.take.recordedIds.includes(id);
  for (const channel of to.channels.filter(isNew)) apply(addChannel, channel);
  const gone = before.mixer.channels.filter(isGone).map(({ id }) => id);
  if (gone.length > 0) apply(deleteSelectedChannels, gone);

  const channels = state.mixer.channels.map((channel) => {
    const [was, wanted] = [channelOf(from, channel.id), channelOf(to, channel.id)];
    if (!was || !wanted || was === wanted) return channel;
    const untouched = Object.entries({ ...was, ...wanted }).filter(([key]) => {
      const field = key as keyof AudioChannel;
      return !sameContent(was[field], wanted[field]) && sameContent(was[field], channel[field]);
    });
    return { ...channel, ...Object.fromEntries(untouched) };
  });
  const mixer = to.channels.reduce((desk, { id }) => {
    const [was, wanted] = [effectsOf(from, id), effectsOf(to, id)];
    const follows = !sameContent(was, wanted) && sameContent(was, effectsOf(desk, id));
    return follows ? withEffects(desk, id, wanted) : desk;
  }, state.mixer);
  apply(changeMixer, { ...mixer, channels });
  return { state };
};
