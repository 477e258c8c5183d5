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

/** `about`: a camera's id, or what else it is that has the trouble. An empty sentence takes back what was told of it. */
type ColorTrouble = { readonly about: string; readonly sentence: string };

/** Tells the console, from whichever window: an output shows the original picture, and never a word about it. */
export function tellConsole(about: string, sentence: string): void {
  const channel = new BroadcastChannel(CHANNEL_NAME);
  channel.postMessage({ about, sentence } satisfies ColorTrouble);
  channel.close();
}

export function reportFailedPass(problem: unknown): undefined {
  const sentence = troubleOf(problem);
  tellConsole('color', sentence.endsWith(RETAINED) ? sentence : `${sentence} / ${RETAINED}`);
}

/** Ends with the returned function. */
export function onColorTrouble(listener: (trouble: ColorTrouble) => void): () => void {
  const channel = new BroadcastChannel(CHANNEL_NAME);
  channel.onmessage = ({ data }: MessageEvent<ColorTrouble>) => listener(data);
  return () => channel.close();
}
