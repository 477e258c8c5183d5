import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { LibraryState } from '../model/library-state.ts';

export const withLibrary = (state: State, part: Partial<LibraryState>): State => ({
  ...state,
  library: { ...state.library, ...part },
});

/** For what is typed or chosen, and needs no word on the activity line. */
export const changeLibrary: Operation<[part: Partial<LibraryState>]> = (state, _, part) => ({
  state: withLibrary(state, part),
});
