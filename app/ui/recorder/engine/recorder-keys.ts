import type { RecorderPanel } from './recorder-panel.ts';

/** What a key does among the takes, if anything. */
export function recorderKeyAction(panel: RecorderPanel, { key, shiftKey }: KeyboardEvent): (() => void) | undefined {
  const { recorder } = panel;
  const { playback } = recorder;
  if (recorder.status.state !== 'idle') {
    if (key === ' ' && panel.canPause) return () => recorder.pause();
    return key === ' ' || key === 'Enter' ? () => void panel.stopAndSave() : undefined;
  }
  const step = shiftKey ? 10 : 1;
  switch (key) {
    case ' ':
      return () => void (panel.song.get()?.playing.get() || panel.playOrPause());
    case 'Enter':
      return () => playback.stop();
    case 'Home':
      return () => playback.seek(0);
    case 'ArrowLeft':
      return () => playback.seek(playback.current() - step);
    case 'ArrowRight':
      return () => playback.seek(playback.current() + step);
    default:
      return undefined;
  }
}
