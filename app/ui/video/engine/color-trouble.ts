import { Refusal } from '../../../shared/refusal.ts';

const CHANNEL_NAME = 'corvellan-color-trouble-v1';
const RETAINED = 'original video retained';

/** What the operator reads of a pass that failed. */
export function troubleOf(problem: unknown): string {
  if (problem instanceof Refusal) return problem.message;
  const isForeign = problem instanceof DOMException && problem.name === 'SecurityError';
  return isForeign
    ? 'A picture from another site does not allow its colors to be changed'
    : 'Video processing unavailable';
}

/**
 * Tells the console, from whichever window: an output shows the original picture, and never a word about it. An empty
 * sentence takes the last one back.
 */
export function tellConsole(sentence: string): void {
  const channel = new BroadcastChannel(CHANNEL_NAME);
  channel.postMessage(sentence);
  channel.close();
}

export function reportFailedPass(problem: unknown): undefined {
  const sentence = troubleOf(problem);
  tellConsole(sentence.endsWith(RETAINED) ? sentence : `${sentence} / ${RETAINED}`);
}

/** Ends with the returned function. */
export function onColorTrouble(listener: (sentence: string) => void): () => void {
  const channel = new BroadcastChannel(CHANNEL_NAME);
  channel.onmessage = ({ data }: MessageEvent<string>) => listener(data);
  return () => channel.close();
}
