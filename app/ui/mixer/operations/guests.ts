import type { Operation } from '../../shell/operation.ts';
import type { AudioChannel } from '../model/channel.ts';
import { changeMixer } from './change-mixer.ts';

const isFree = ({ armed, inputSource }: AudioChannel) => !armed && inputSource === 'primary';

/** Gives every guest who has none the first free channel, while there is one. */
export const seatGuests: Operation<[guests: readonly { readonly id: string; readonly name: string }[]]> = (
  state,
  moment,
  guests,
) => {
  const { channels } = state.mixer;
  const waiting = guests.filter(({ id }) => !channels.some(({ inputSource }) => inputSource === `guest:${id}`));
  const seated = (channel: AudioChannel): AudioChannel => {
    const guest = isFree(channel) && waiting.shift();
    if (!guest) return channel;
    const { id, name } = guest;
    return { ...channel, name, inputSource: `guest:${id}`, inputIndex: 0, mode: 'stereo', armed: true, fader: 0.8 };
  };
  return changeMixer(state, moment, { channels: channels.map(seated) });
};
