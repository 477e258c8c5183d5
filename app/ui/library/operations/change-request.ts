import type { Operation } from '../../shell/operation.ts';
import type { LibraryState } from '../model/library-state.ts';

/** What the AI Studio is asked for. */
type Request = Pick<LibraryState, 'aiPrompt' | 'aiKind' | 'aiStyle' | 'aiSize' | 'aiVideoDuration'>;

export const changeRequest: Operation<[part: Partial<Request>]> = (state, _, part) => ({
  state: { ...state, library: { ...state.library, ...part } },
});
