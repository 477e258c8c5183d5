import { type WorkspaceUndo, workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';

/** A fader that rests this long was let go. */
const REST_MS = 500;

/** Makes one pull of a hardware fader one step to undo, as a pull of the pointer is. */
export class FaderPull implements Engine {
  readonly #undo: () => Pick<WorkspaceUndo, 'beginGesture'>;
  #end: (() => void) | undefined;
  #resting: ReturnType<typeof setTimeout> | undefined;

  constructor(undo: () => Pick<WorkspaceUndo, 'beginGesture'>) {
    this.#undo = undo;
  }

  /** Before each value that it sends. */
  goesOn(): void {
    this.#end ??= this.#undo().beginGesture();
    clearTimeout(this.#resting);
    this.#resting = setTimeout(() => this.close(), REST_MS);
  }

  close(): void {
    clearTimeout(this.#resting);
    this.#end?.();
    this.#end = undefined;
  }
}

// Undo is asked for late: it must not begin before all areas have started.
export const faderPull: EngineMaker<FaderPull> = (_, __, engines) => new FaderPull(() => engines.get(workspaceUndo));
