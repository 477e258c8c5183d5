import { until, wait } from '../../../shared/waiting.ts';

const REST_MS = 250;

/**
 * A context whose output has failed, or the browser's process for sound, stands still until somebody resumes it, and all
 * that it plays into with it. `onBack` hears when it runs again.
 */
export function keepRunning(context: AudioContext, onBack = () => {}): void {
  let isDown = false;
  const bringBack = async (): Promise<void> => {
    // It may fail again before it runs: then the one that tries already goes on.
    if (isDown) return;
    isDown = true;
    // For the first moment it still says that it runs.
    await wait(REST_MS);
    await until({ restMs: REST_MS }, () => {
      // Not waited for: without any output it would never be answered.
      if (context.state === 'suspended') context.resume().catch(() => {});
      return context.state !== 'suspended';
    });
    isDown = false;
    if (context.state === 'running') onBack();
  };
  context.addEventListener('error', () => void bringBack());
}
