import type { Operation } from '../../shell/operation.ts';
import { changeStreaming } from './change-streaming.ts';

const offAir = { live: false, health: 'off' } as const;

export const markStreamStopped: Operation<[encoderStopped: boolean]> = (state, moment, encoderStopped) => ({
  ...changeStreaming(state, moment, {
    ...offAir,
    status: 'Streaming stopped in control panel',
    ...(encoderStopped && { encoderStatus: 'Native Corvellan Encoder stopped' }),
  }),
  say: 'Streaming stopped',
});

/** The encoder may still hold its connections, and the platform show a frozen picture. */
export const markStopFailed: Operation<[reason: string]> = (state, moment, reason) => {
  const status = `The feed has ended, but the encoder could not be stopped: ${reason}`;
  return {
    ...changeStreaming(state, moment, { ...offAir, status, encoderStatus: status, lastError: status }),
    say: status,
  };
};

export const markRecordingStopped: Operation = (state, moment) => ({
  ...changeStreaming(state, moment, { recordingStatus: 'Finalizing local recording' }),
  say: 'Local recording stopped',
});
