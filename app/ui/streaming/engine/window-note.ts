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
  /** The page before this one went away while it was noted: it crashed, or was loaded again. */
  readonly wasLeft: boolean;
  end(): void;
};

/** What a window does, noted while it does it, so that its next page can tell that it has ended. */
export function noteInWindow(shell: Shell, what: string, isNoted: (state: State) => boolean): WindowNote {
  const key = `corvellan-${what}-of-window:${shell.account.id}`;
  const notes = notesOfWindow();
  const wasLeft = Boolean(notes?.getItem(key));
  const end = shell.watch(isNoted, (isSo) => {
    if (isSo) notes?.setItem(key, 'on');
    else notes?.removeItem(key);
  });
  return {
    wasLeft,
    end() {
      end();
      notes?.removeItem(key);
    },
  };
}
