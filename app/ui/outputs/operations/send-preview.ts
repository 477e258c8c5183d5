import { sameContent } from '../../../shared/keep.ts';
import { previewCue, programState } from '../../program/model/derived.ts';
import { retimeLayersOnTake } from '../../program/model/retime.ts';
import type { Operation } from '../../shell/operation.ts';
import { frozen, withChannel } from '../model/channels.ts';
import type { OutputChannel } from '../model/output-channel.ts';

/** Freezes what Preview shows into one output; Program stays as it is. No outcome when the output shows it already. */
export const sendPreviewToOutput: Operation<[channel: OutputChannel]> = (state, { now }, channel) => {
  const { contentCueId, ...rest } = channel;
  const content = frozen({
    ...programState(state),
    cue: retimeLayersOnTake(previewCue(state), channel.content?.cue, now, 'ended'),
    masterEffects: state.program.previewMasterEffects,
  });
  const changed: OutputChannel = { ...rest, feed: 'program', content };
  if (contentCueId === undefined && sameContent(channel, changed)) return {};
  return {
    state: { ...state, outputs: { ...state.outputs, channels: withChannel(state.outputs.channels, changed) } },
    say: `Preview sent to ${channel.label}`,
  };
};
