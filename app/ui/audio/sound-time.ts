/**
 * Does the work when the sound has reached that moment, by its own clock, which a timer doesn't keep to. `into`: any node
 * that is heard. The returned function calls it off.
 */
export function atSoundTime(into: AudioNode, time: number, work: () => void): () => void {
  const alarm = new ConstantSourceNode(into.context, { offset: 0 });
  const stop = () => {
    alarm.onended = null;
    alarm.disconnect();
  };
  alarm.onended = () => {
    stop();
    work();
  };
  alarm.connect(into);
  alarm.start();
  alarm.stop(time);
  return stop;
}

export const FADE_SECONDS = 0.025;
/** The audio thread is this far ahead of what the page knows of it: a fade that began earlier would be cut short. */
export const LEAD_SECONDS = 0.02;

/** Answers with the time at which it is over. */
export function fade(node: GainNode | undefined, from: number, to: number, time: number): number {
  node?.gain.setValueAtTime(from, time).linearRampToValueAtTime(to, time + FADE_SECONDS);
  return time + FADE_SECONDS;
}
