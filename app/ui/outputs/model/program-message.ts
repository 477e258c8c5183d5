import { steady } from '../../../shared/keep.ts';
import { type Production, programState } from '../../program/model/derived.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { streamChannel } from './channels.ts';
import { applyFeedTreatment, receiverFeed } from './feed.ts';
import type { OutputChannel, OutputFeed, OutputState } from './output-channel.ts';

/** Where every Program message is posted for the open windows of this computer. */
export const PROGRAM_CHANNEL_NAME = 'corvellan-halvane-program';

/** Where a window that opens asks for it. */
export const PROGRAM_WISH_NAME = 'corvellan-program-wish';

/** Where the newest message lies for windows that open later. */
export const PROGRAM_STATE_KEY = 'corvellan-halvane-program-state';

/** Program, and all that an output needs to find its own part in it. */
export type ProgramMessage = ProgramState & {
  readonly outputChannels: readonly OutputChannel[];
  /** The cues that channels follow, by cue id. */
  readonly channelCues: Readonly<Record<string, Cue>>;
  /** Off: stage feeds are black, whatever content they keep. */
  readonly stageDisplay: boolean;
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
    stageDisplay: state.program.stageDisplay,
  }),
);

/** What a channel shows before its feed's treatment: content of its own, Program with its cue, or Program. */
function channelContent(message: ProgramMessage, channel: OutputChannel | undefined): ProgramState {
  const { outputChannels, channelCues, stageDisplay, ...program } = message;
  const cue = channelCues[channel?.contentCueId ?? ''];
  return channel?.content ?? (cue ? { ...program, cue } : program);
}

/** What an output window is there for, as its address names it. */
export type OutputAddress = { readonly channel: string | null; readonly receiver: string | null };

/** The output's own part of a message, ready to draw. */
export function outputContent(
  message: ProgramMessage,
  { channel: id, receiver }: OutputAddress,
): { readonly feed: OutputFeed; readonly state: ProgramState } {
  const channel = message.outputChannels.find((candidate) => candidate.id === id);
  const feed = channel?.feed ?? receiverFeed(receiver);
  const state = applyFeedTreatment(channelContent(message, channel), feed);
  return { feed, state: feed === 'stage' && !message.stageDisplay ? { ...state, blackout: true } : state };
}

/** What the stream shows. */
export function streamOutputContent(message: ProgramMessage): ProgramState {
  return outputContent(message, { channel: streamChannel.id, receiver: null }).state;
}
