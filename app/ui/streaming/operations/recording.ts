import type { Operation } from '../../shell/operation.ts';
import { changeStreaming } from './change-streaming.ts';

export const markRecordingStarted: Operation = (state, moment) => ({
  ...changeStreaming(state, moment, {
    recording: true,
    recordingSince: moment.now,
    recordingTrouble: '',
    recordingStatus: 'Recording the internal Program output locally.',
  }),
  say: 'Local recording started',
});

export const markRecordingStopped: Operation = (state, moment) => ({
  ...changeStreaming(state, moment, { recordingStatus: 'Finalizing local recording' }),
  say: 'Local recording stopped',
});
