import { sendPreviewToOutput } from '../../outputs/operations/send-preview.ts';
import type { Operation } from '../../shell/operation.ts';
import { streamOutputChannel } from '../model/stream-picture.ts';
import { updateStreamingSettings } from './change-streaming.ts';

/** It also ends a direct camera, which would hide what was sent. */
export const sendPreviewToStream: Operation = (before, moment) => {
  const { state = before } = updateStreamingSettings(before, moment, { videoSource: 'program' });
  return { state, ...sendPreviewToOutput(state, moment, streamOutputChannel(state)) };
};
