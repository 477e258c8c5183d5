import type { Operation } from '../../shell/operation.ts';
import { type AudioChannel, isUnnamed } from '../model/channel.ts';
import { guestOfSource } from '../model/devices.ts';
import { channelRole } from '../model/routing.ts';
import { changeMixer } from './change-mixer.ts';
import { addChannel } from './tracks.ts';

type Guest = { readonly id: string; readonly name: string };

const channelOfGuest = (channels: readonly AudioChannel[], { id }: Guest): AudioChannel | undefined =>
  channels.find(({ inputSource }) => guestOfSource(inputSource) === id);

/**
 * Gives every guest who has none the first free channel, and where none is free, a new one. Its id is the guest's, so that
 * it is the same in every earlier state of the desk. A channel with a name is somebody's, also while it is switched off: a
 * talkback between two songs. `newcomers`: whose channel somebody has deleted gets none because another guest comes.
 */
export const seatGuests: Operation<[guests: readonly Guest[], newcomers?: readonly Guest[]]> = (
  state,
  moment,
  guests,
  newcomers = guests,
) => {
  const { channels, routing, take } = state.mixer;
  const isFree = (channel: AudioChannel) =>
    !channel.armed &&
    channel.inputSource === 'primary' &&
    isUnnamed(channel) &&
    channelRole(routing, channel.id) === 'track' &&
    !take.recordedIds.includes(channel.id);
  const waiting = new Set(newcomers.filter((guest) => !channelOfGuest(channels, guest)));
  const present = guests.map(({ id }) => id);
  /** Who has loaded their page anew comes as somebody else, and finds the channel as it was. */
  const returned = (channel: AudioChannel): AudioChannel => {
    const earlier = guestOfSource(channel.inputSource);
    const guest = [...waiting].find(({ name }) => name === channel.name);
    if (earlier === undefined || present.includes(earlier) || !guest) return channel;
    waiting.delete(guest);
    return { ...channel, inputSource: `guest:${guest.id}` };
  };
  const seatOf = ({ id, name }: Guest): Partial<AudioChannel> => ({
    ...{ name, inputSource: `guest:${id}`, inputIndex: 0 },
    ...{ mode: 'stereo', armed: true, fader: 0.8 },
  });
  const seated = (channel: AudioChannel): AudioChannel => {
    const [guest] = waiting;
    if (!guest || !isFree(channel)) return channel;
    waiting.delete(guest);
    return { ...channel, ...seatOf(guest) };
  };
  let next = changeMixer(state, moment, { channels: channels.map(returned).map(seated) }).state ?? state;
  // Where it stands already, the operator has given it another input.
  for (const guest of waiting) {
    next = addChannel(next, moment, { ...seatOf(guest), id: `audio-channel-${guest.id}` }).state ?? next;
  }
  return { state: next };
};
