import { type AudioChannel, inputOf } from '../../mixer/model/channel.ts';
import { channelOf, type MixerState } from '../../mixer/model/mixer-state.ts';
import { channelRole } from '../../mixer/model/routing.ts';
import { takeChannelInput, updateAudioChannel } from '../../mixer/operations/channels.ts';
import { applyStripPreset } from '../../mixer/operations/strip-effects.ts';
import { addInstrumentTrack } from '../../mixer/operations/tracks.ts';
import type { Operation } from '../../shell/operation.ts';
import type { SongArrangement } from '../model/arrangement.ts';
import type { SongStrip } from '../model/song-package.ts';

/**
 * Mixers all begin with the same ids. Only its name tells that a channel is the one that the strip was saved from, and
 * not this church's pastor.
 */
function isOwnChannel(mixer: MixerState, id: string, strip: SongStrip | undefined): boolean {
  const channel = channelOf(mixer, id);
  if (!channel || channelRole(mixer.routing, id) === 'group') return false;
  return !strip || strip.name === channel.name;
}

/** Opening a song opens no microphone. */
const inputFor = (channel: AudioChannel, { mode }: SongStrip) => ({
  ...inputOf(channel),
  mode,
  armed: channel.armed || channel.inputSource === 'none',
});

/**
 * Gives each track of a song from a package its channel and its strip, all or none. `seated` hears each track's
 * channel.
 */
export const seatSong: Operation<
  [song: SongArrangement, strips: readonly SongStrip[], seated: (trackId: string, channelId: string) => void]
> = (before, moment, song, strips, seated) => {
  let state = before;
  const apply = <A extends readonly unknown[]>(operation: Operation<A>, ...args: A): void => {
    state = operation(state, moment, ...args).state ?? state;
  };
  for (const [trackId, { kind }] of Object.entries(song.tracks)) {
    const strip = strips.find(({ id }) => id === trackId);
    const isOwn = isOwnChannel(before.mixer, trackId, strip);
    if (!isOwn) apply(addInstrumentTrack, strip?.name ?? `Imported ${kind}`);
    const id = isOwn ? trackId : state.mixer.selectedChannelId;
    seated(trackId, id);
    const channel = channelOf(state.mixer, id);
    if (!strip || !channel) continue;
    apply(applyStripPreset, id, strip.preset);
    apply(updateAudioChannel, id, { name: strip.name });
    apply(takeChannelInput, id, inputOf(channel), inputFor(channel, strip));
  }
  return { state };
};
