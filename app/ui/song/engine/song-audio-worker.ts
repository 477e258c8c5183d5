import { asRecord } from '../../../shared/record.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { type JobAnswer, type JobOrder, songAudioJobs } from './song-audio-jobs.ts';

const answer = (message: JobAnswer, transfer: Transferable[] = []) => postMessage(message, { transfer });

addEventListener('message', async ({ data: { id, job, args } }: MessageEvent<JobOrder>) => {
  try {
    const result: unknown = await Reflect.apply(songAudioJobs[job], undefined, args);
    const { channels } = asRecord(result);
    answer({ id, result }, Array.isArray(channels) ? channels.map(({ buffer }) => buffer) : []);
  } catch (problem) {
    answer({ id, refusal: sentenceOf(problem, 'Song audio could not be processed') });
  }
});
