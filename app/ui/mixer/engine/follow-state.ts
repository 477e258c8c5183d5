import type { Shell } from '../../shell/shell.ts';
import type { Mixer } from './mixer.ts';

/** A timer, not an animation frame: a minimised console gets no frames, and its faders must still be heard. */
const FRAME_MS = 16;

/**
 * Gives the sound engine the channels and the master, whoever changed them: a hand, a controller, a phone, a scene, an
 * undo. A fader's hundred messages within a frame reach it once. Ends with the returned function.
 */
export function followState(shell: Shell, mixer: Mixer): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function apply(): void {
    waiting = undefined;
    mixer.applyChannelParams(shell.state.mixer.channels, shell.state.mixer.master);
  }

  const endings = (['channels', 'master'] as const).map((field) =>
    shell.watch(
      (state) => state.mixer[field],
      () => {
        waiting ??= setTimeout(apply, FRAME_MS);
      },
    ),
  );
  return () => {
    for (const end of endings) end();
    clearTimeout(waiting);
  };
}
