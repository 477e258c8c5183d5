import { steady } from '../../../shared/keep.ts';
import { type Production, programState } from '../../program/model/derived.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { applyFeedTreatment } from './feed.ts';
import type { OutputChannel, OutputState } from './output-channel.ts';

/** Where every Program message is posted for the open windows of this computer. */
export const PROGRAM_CHANNEL_NAME = 'corvellan-halvane-program';

/** Where the newest message lies for windows that open later. */
export const PROGRAM_STATE_KEY = 'corvellan-halvane-program-state';

/** Program, and all that an output needs to find its own part in it. */
export type ProgramMessage = ProgramState & {
  readonly outputChannels: readonly OutputChannel[];
  /** The cues that channels follow, by cue id. */
  readonly channelCues: Readonly<Record<string, Cue>>;
};

type Publishing = Production & { readonly outputs: OutputState };

function followedCues({ queue, outputs }: Publishing): Readonly<Record<string, Cue>> {
  const followed = new Set(outputs.channels.map((channel) => channel.contentCueId));
  const cues = queue.playlists.flatMap((playlist) => playlist.cues).filter((cue) => followed.has(cue.id));
  return Object.fromEntries(cues.map((cue) => [cue.id, cue]));
}

export const programMessage = steady(
  (state: Publishing): ProgramMessage => ({
    ...programState(state),
    outputChannels: state.outputs.channels,
    channelCues: followedCues(state),
  }),
);

/** What a channel shows before its feed's treatment: content of its own, Program with its cue, or Program. */
export function channelContent(message: ProgramMessage, channel: OutputChannel | undefined): ProgramState {
  const { outputChannels, channelCues, ...program } = message;
  const cue = channelCues[channel?.contentCueId ?? ''];
  return channel?.content ?? (cue ? { ...program, cue } : program);
}

/** What the stream shows. */
export function streamOutputContent(message: ProgramMessage): ProgramState {
  const channel = message.outputChannels.find(({ id }) => id === 'output-stream');
  return applyFeedTreatment(channelContent(message, channel), channel?.feed ?? 'program');
}
