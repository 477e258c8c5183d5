import { analyzeLtcWav } from '../../model/timecode/ltc-wav.ts';
import { messageOf } from '../message-of.ts';

self.onmessage = async ({ data: { file, rateCode } }: MessageEvent<{ file: Blob; rateCode: number }>) => {
  try {
    postMessage(analyzeLtcWav(new Uint8Array(await file.arrayBuffer()), rateCode));
  } catch (problem) {
    postMessage({ error: messageOf(problem, '') });
  }
};
