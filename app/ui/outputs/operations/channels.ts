import { programState } from '../../program/model/derived.ts';
import type { Operation } from '../../shell/operation.ts';
import {
  addedChannelId,
  FOLLOW_MAIN,
  freeChannelNumber,
  frozen,
  MOST_CHANNELS,
  streamChannel,
  withChannel,
} from '../model/channels.ts';
import type { OutputChannel } from '../model/output-channel.ts';

export const addOutputChannel: Operation = (state) => {
  const { outputs } = state;
  if (outputs.channels.length >= MOST_CHANNELS) {
    return { state: { ...state, outputs: { ...outputs, status: 'Six output channels is the current browser limit' } } };
  }
  const number = freeChannelNumber(outputs.channels);
  const channel: OutputChannel = { id: addedChannelId(number), label: `Aux output ${number}`, feed: 'program' };
  return {
    state: { ...state, outputs: { ...outputs, channels: [...outputs.channels, channel] } },
    say: 'Additional program output added',
  };
};

/** Gives the stream a program of its own at the start, so that nothing reaches it until the operator lets it follow. */
export const ensureStreamOutputChannel: Operation = (state) => {
  const { outputs, queue } = state;
  const channel = outputs.channels.find(({ id }) => id === streamChannel.id) ?? streamChannel;
  if (channel.content || channel.contentCueId === FOLLOW_MAIN) return {};
  const { contentCueId, ...rest } = channel;
  const cue = queue.playlists.flatMap((playlist) => playlist.cues).find(({ id }) => id === contentCueId);
  const program = programState(state);
  const content = frozen(cue ? { ...program, cue } : program);
  return {
    state: { ...state, outputs: { ...outputs, channels: withChannel(outputs.channels, { ...rest, content }) } },
  };
};
