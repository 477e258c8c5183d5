import type { SinkRouter } from './monitor-routers.ts';

/** Gentle: somebody may have the headphones on. */
const PEAK = 0.04;
const SECONDS = 0.82;

/** Whether it was played. `onSound` hears when it begins. */
export async function playTestTone(router: SinkRouter, outputId: string, level: number, onSound: () => void) {
  const context = new AudioContext();
  try {
    const tone = new OscillatorNode(context, { frequency: 440 });
    const envelope = new GainNode(context, { gain: 0 });
    const destination = context.createMediaStreamDestination();
    tone.connect(envelope).connect(destination);
    if (!(await router.route(destination.stream, outputId, level))) return false;
    onSound();
    const now = context.currentTime;
    envelope.gain
      .setValueAtTime(0, now)
      .linearRampToValueAtTime(PEAK, now + 0.02)
      .setValueAtTime(PEAK, now + 0.72)
      .linearRampToValueAtTime(0, now + 0.8);
    tone.start(now);
    tone.stop(now + SECONDS);
    await new Promise((resolve) => {
      tone.addEventListener('ended', resolve);
      context.addEventListener('error', resolve);
    });
    return true;
  } finally {
    router.stop();
    await context.close();
  }
}
