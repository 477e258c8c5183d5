import { messageOf } from '../../../../shared/refusal.ts';
import { analyzeLtcWav } from '../../model/timecode/ltc-wav.ts';

self.onmessage = async ({ data: { file, rateCode } }: MessageEvent<{ file: Blob; rateCode: number }>) => {
  try {
    postMessage(analyzeLtcWav(new Uint8Array(await file.arrayBuffer()), rateCode));
  } catch (problem) {
    postMessage({ error: messageOf(problem, '') });
  }
};
