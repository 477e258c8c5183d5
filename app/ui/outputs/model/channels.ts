import { isOneOf, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { isProgramState, type ProgramState } from '../../program/model/program-state.ts';
import { outputFeeds } from './feed.ts';
import type { OutputChannel } from './output-channel.ts';

export const CHANNELS_KEY = 'corvellan-halvane-output-channels';

/** In place of a cue's id: the stream shows Program itself, not content of its own. */
export const FOLLOW_MAIN = 'follow-main';

/** In place of a cue's id: the output keeps what it shows now. */
export const INDEPENDENT = 'independent';

/** In place of a cue's id: the stream takes its camera's picture and no Program at all. */
export const DIRECT_CAMERA = 'direct-camera';

export const OWN_PICTURE = 'This feed keeps its own picture.';

export const MOST_CHANNELS = 6;

/** Viewers get what the hall sees, until somebody chooses a picture of their own. */
export const streamChannel: OutputChannel = {
  id: 'output-stream',
  label: 'Live stream output',
  feed: 'program',
  contentCueId: FOLLOW_MAIN,
};

export const fixedOutputChannels: readonly OutputChannel[] = [
  streamChannel,
  { id: 'output-projection', label: 'Projection output', feed: 'stage' },
  { id: 'output-aux', label: 'Aux monitor output', feed: 'clean' },
];

export const isFixedOutput = ({ id }: OutputChannel): boolean => fixedOutputChannels.some((fixed) => fixed.id === id);

/**
 * The stored list with the three channels that are always there, in their places. One that an older list lacks stays as
 * it is: the stream must not turn to Program by a recall.
 */
export function loadOutputChannels(
  stored: readonly OutputChannel[],
  present: readonly OutputChannel[] = fixedOutputChannels,
): readonly OutputChannel[] {
  const fixed = fixedOutputChannels.map(
    (channel) => [...stored, ...present].find(({ id }) => id === channel.id) ?? channel,
  );
  const added = stored.filter((channel) => !isFixedOutput(channel));
  return [...fixed, ...added].slice(0, MOST_CHANNELS);
}

export const isOutputChannel = isRecordOf<OutputChannel>({
  id: isText,
  label: isText,
  feed: isOneOf(outputFeeds),
  displayId: isOptional(isText),
  content: isOptional(isProgramState),
  contentCueId: isOptional(isText),
});

/** The list with this channel in place of the one with its id, or at the end. */
export function withChannel(channels: readonly OutputChannel[], channel: OutputChannel): readonly OutputChannel[] {
  return channels.some(({ id }) => id === channel.id)
    ? channels.map((old) => (old.id === channel.id ? channel : old))
    : [...channels, channel];
}

/** For the id and the label of an added channel. The first three numbers belong to the fixed ones. */
export function freeChannelNumber(channels: readonly OutputChannel[]): number {
  let number = fixedOutputChannels.length + 1;
  while (channels.some(({ id }) => id === addedChannelId(number))) number += 1;
  return number;
}

export const addedChannelId = (number: number): string => `output-aux-${number}`;

/** Program as an output keeps it for itself. A passing fade to black or cleared graphics would stay for good. */
export function frozen(program: ProgramState): ProgramState {
  return { ...program, blackout: false, graphicsCleared: false };
}
