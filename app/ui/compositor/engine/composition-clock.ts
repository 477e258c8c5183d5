import { type Frames, framesOf } from '../../program/media/frames.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import type { State } from '../../state.ts';
import { playheadAt, timelineExtent } from '../model/timeline.ts';
import { changeCompositor } from '../operations/layers.ts';
import { seekPlayhead } from '../operations/playhead.ts';

/** Milliseconds. A console that stood still doesn't leap over what it failed to show. */
const LONGEST_FRAME = 100;
const SHORTEST_STEP = 33;

function shouldRun({ compositor, lighting, workspace }: State): boolean {
  const { playing, looping, origin, time } = compositor;
  const hasEnded = !looping && origin === null && time >= timelineExtent(compositor);
  // The lights may follow the playhead while nobody looks at it.
  return playing && !hasEnded && (isTabShown(workspace, 'compositor') || lighting.active);
}

/**
 * Moves the playhead. The store only knows since when it runs, which is all that operations need; views that show it
 * listen to `playhead`. So a playing composition is not saved again and again, and draws nothing else anew.
 */
export class CompositionClock {
  readonly playhead: Signal<number>;
  readonly #shell: Shell;
  readonly #frames: Pick<Frames, 'listen'>;
  readonly #now: () => number;
  readonly #stopWatching: () => void;
  #stopFrames: (() => void) | undefined;
  #lastFrame = 0;
  #lastStep = 0;

  constructor(shell: Shell, frames: Pick<Frames, 'listen'>, now: () => number) {
    this.#shell = shell;
    this.#frames = frames;
    this.#now = now;
    this.playhead = new Signal(0);
    this.#stopWatching = shell.watch(
      (state) => state,
      () => this.#follow(),
    );
    this.#follow();
  }

  close(): void {
    this.#stopWatching();
    this.#stopFrames?.();
  }

  #follow(): void {
    const { state } = this.#shell;
    const now = this.#now();
    const time = playheadAt(state.compositor, now);
    const isRunning = state.compositor.origin !== null;
    if (!shouldRun(state)) {
      this.#stopFrames?.();
      this.#stopFrames = undefined;
      if (isRunning) this.#shell.run(seekPlayhead, time);
      else this.playhead.set(time);
    } else if (!isRunning || !this.#stopFrames) {
      this.#stopFrames ??= this.#frames.listen((frame) => this.#advance(frame));
      this.#lastFrame = now;
      this.playhead.set(time);
      this.#shell.run(changeCompositor, { origin: now - time * 1000 });
    }
  }

  #advance(now: number): void {
    const { compositor } = this.#shell.state;
    if (compositor.origin === null) return;
    const since = now - this.#lastFrame;
    this.#lastFrame = now;
    // The wall clock can also be set back.
    let origin = compositor.origin + (since < 0 ? since : Math.max(0, since - LONGEST_FRAME));
    const extent = timelineExtent(compositor);
    if (now - origin > extent * 1000) {
      if (!compositor.looping) return void this.#shell.run(seekPlayhead, extent);
      origin = now;
    }
    if (origin !== compositor.origin) this.#shell.run(changeCompositor, { origin });
    if (Math.abs(now - this.#lastStep) < SHORTEST_STEP) return;
    this.#lastStep = now;
    this.playhead.set(playheadAt(this.#shell.state.compositor, now));
  }
}

export const compositionClock = (shell: Shell) => new CompositionClock(shell, framesOf(window), Date.now);
