import type { Operation } from '../../shell/operation.ts';
import type { AudioChannel } from '../model/channel.ts';
import { guestOfSource } from '../model/devices.ts';
import { changeMixer } from './change-mixer.ts';

type Guest = { readonly id: string; readonly name: string };

const isFree = ({ armed, inputSource }: AudioChannel) => !armed && inputSource === 'primary';

/** Gives every guest who has none the first free channel, while there is one. */
export const seatGuests: Operation<[guests: readonly Guest[]]> = (state, moment, guests) => {
  const { channels } = state.mixer;
  const waiting = new Set(guests.filter(({ id }) => !channels.some((one) => guestOfSource(one.inputSource) === id)));
  const present = guests.map(({ id }) => id);
  /** Who has loaded their page anew comes as somebody else, and finds the channel as it was. */
  const returned = (channel: AudioChannel): AudioChannel => {
    const before = guestOfSource(channel.inputSource);
    const guest = [...waiting].find(({ name }) => name === channel.name);
    if (before === undefined || present.includes(before) || !guest) return channel;
    waiting.delete(guest);
    return { ...channel, inputSource: `guest:${guest.id}` };
  };
  const seated = (channel: AudioChannel): AudioChannel => {
    const [guest] = waiting;
    if (!guest || !isFree(channel)) return channel;
    waiting.delete(guest);
    const { id, name } = guest;
    return { ...channel, name, inputSource: `guest:${id}`, inputIndex: 0, mode: 'stereo', armed: true, fader: 0.8 };
  };
  return changeMixer(state, moment, { channels: channels.map(returned).map(seated) });
};
