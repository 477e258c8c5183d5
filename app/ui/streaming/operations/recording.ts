import type { Operation } from '../../shell/operation.ts';
import { unrecordedSpan, wallClock } from '../model/recording.ts';
import { changeStreaming } from './change-streaming.ts';

/** What an earlier page left unrecorded is told now that its end is known. */
export const markRecordingStarted: Operation = (state, moment) => {
  const { unrecordedSince } = state.streaming;
  const missing = unrecordedSince === 0 ? '' : ` Missing: ${unrecordedSpan(unrecordedSince, moment.now)}.`;
  return {
    ...changeStreaming(state, moment, {
      recording: true,
      recordingSince: moment.now,
      recordingTrouble: '',
      unrecordedSince: 0,
      recordingStatus: `Recording the internal Program output locally.${missing}`,
    }),
    say: `Local recording started${missing && `.${missing}`}`,
  };
};

export const markRecordingStopped: Operation = (state, moment) => ({
  ...changeStreaming(state, moment, { recordingStatus: 'Finalizing local recording' }),
  say: 'Local recording stopped',
});

/** Stands until somebody records again, who may have done so already. */
export const markRecordingLost: Operation<[since: number]> = (state, moment, since) => {
  const { recording, recordingSince } = state.streaming;
  const ended = 'The recording ended with the console’s last page';
  if (recording) return { say: `${ended}. Missing: ${unrecordedSpan(since, recordingSince)}.` };
  const lost = `${ended}: nothing is recorded since ${wallClock(since, moment.now)}. Press Record Only to go on.`;
  return { ...changeStreaming(state, moment, { recordingTrouble: lost, unrecordedSince: since }), say: lost };
};
