import type { Area } from '../../shell/area.ts';
import { isOnAir } from '../model/streaming-state.ts';
import { localRecorder } from './recording/local-recorder.ts';

/** Well within the host's patience with a page. */
const ANSWER_MS = 3000;

/** What stream and recording need of the desktop program: a page that stays awake, and time to finish the file. */
export const attendHost: NonNullable<Area['start']> = (shell, { bridge }, engines) => {
  if (!bridge) return () => {};
  const stayAwake = (isWanted: boolean) => void bridge.stayAwake(isWanted).catch(console.error);
  // A host that has taken over from a crashed one knows nothing of the wish.
  const remind = () => void (document.hidden && isOnAir(shell.state.streaming) && stayAwake(true));
  const stopWatching = shell.watch((state) => isOnAir(state.streaming), stayAwake);
  const stopAnswering = bridge.answer('finish-recording', () => {
    const later = new Promise<'writing'>((resolve) => setTimeout(resolve, ANSWER_MS, 'writing'));
    const finished = engines.get(localRecorder).finish();
    return Promise.race([finished.then(() => 'done' as const), later]);
  });
  globalThis.document?.addEventListener('visibilitychange', remind);
  return () => {
    globalThis.document?.removeEventListener('visibilitychange', remind);
    stopAnswering();
    stopWatching();
    if (isOnAir(shell.state.streaming)) stayAwake(false);
  };
};
