import type { Shell } from '../../shell/shell.ts';
import type { State } from '../../state.ts';

/** In a browser that keeps none, nothing is noted. */
function notesOfWindow(): Storage | undefined {
  try {
    return sessionStorage;
  } catch {
    return undefined;
  }
}

export type WindowNote = {
  /** What the page before this one had noted when it went away: it crashed, or was loaded again. */
  readonly left: string;
  end(): void;
};

/** What a window does, noted while it does it, so that its next page can tell that it has ended. */
export function noteInWindow(shell: Shell, what: string, noteOf: (state: State) => string): WindowNote {
  // A window that another one opens begins with a copy of its notes.
  const key = `corvellan-${what}-of-window:${globalThis.window?.name ?? ''}:${shell.account.id}`;
  const notes = notesOfWindow();
  const left = notes?.getItem(key) ?? '';
  const end = shell.watch(noteOf, (note) => {
    if (note) notes?.setItem(key, note);
    else notes?.removeItem(key);
  });
  return {
    left,
    end() {
      end();
      notes?.removeItem(key);
    },
  };
}
