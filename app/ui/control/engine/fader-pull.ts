import { type WorkspaceUndo, workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';

/** A fader that rests this long was let go. */
const REST_MS = 500;
/** About a frame. A controller sends up to a thousand values a second; drawing each would hold up TAKE for seconds. */
const BEAT_MS = 16;

type Timer = ReturnType<typeof setTimeout>;

/** Makes the pull of a hardware fader what a pull of the pointer is: one change a frame, and one step to undo. */
export class FaderPull implements Engine {
  readonly #undo: () => Pick<WorkspaceUndo, 'beginGesture'>;
  readonly #waiting = new Map<object, () => void>();
  #endGesture: (() => void) | undefined;
  #resting: Timer | undefined;
  #beat: Timer | undefined;

  constructor(undo: () => Pick<WorkspaceUndo, 'beginGesture'>) {
    this.#undo = undo;
  }

  /** At once, or with the next beat. Only the newest move of one `fader` is made; without one, as for clicks, all are. */
  move(apply: () => void, fader: object = apply): void {
    this.#waiting.delete(fader);
    this.#waiting.set(fader, apply);
    if (this.#beat === undefined) this.catchUp();
  }

  /** Before a button acts: the faders were moved in the bank, and on the cue, that it may leave. */
  catchUp(): void {
    const moves = [...this.#waiting.values()];
    if (moves.length === 0) return;
    this.#waiting.clear();
    this.#stopTimers();
    this.#endGesture ??= this.#undo().beginGesture();
    this.#resting = setTimeout(() => this.#letGo(), REST_MS);
    this.#beat = setTimeout(() => {
      this.#beat = undefined;
      this.catchUp();
    }, BEAT_MS);
    for (const apply of moves) apply();
  }

  close(): void {
    this.#stopTimers();
    this.#letGo();
  }

  #stopTimers(): void {
    clearTimeout(this.#beat);
    clearTimeout(this.#resting);
  }

  #letGo(): void {
    this.#endGesture?.();
    this.#endGesture = undefined;
  }
}

// Undo is asked for late: it must not begin before all areas have started.
export const faderPull: EngineMaker<FaderPull> = (_, __, engines) => new FaderPull(() => engines.get(workspaceUndo));
