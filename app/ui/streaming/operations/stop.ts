import type { Operation } from '../../shell/operation.ts';
import { changeStreaming } from './change-streaming.ts';

export const offAir = { live: false, starting: false, health: 'off', deliveries: {} } as const;

export const markStreamStopped: Operation = (state, moment) => ({
  ...changeStreaming(state, moment, {
    ...offAir,
    status: 'Streaming stopped in control panel',
    encoderStatus: 'Native Corvellan Encoder stopped',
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
