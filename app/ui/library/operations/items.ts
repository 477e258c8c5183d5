import { publishContent } from '../../project/operations/publish.ts';
import { type CueType, cueCategoryLabel } from '../../queue/model/cue.ts';
import { addCueToPlaylist } from '../../queue/operations/cues.ts';
import type { Account } from '../../shell/model/account.ts';
import type { Moment, Operation, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { type LibraryItem, type NewLibraryItem, uniqueById } from '../model/library-item.ts';
import { emptyItemForm } from '../model/library-state.ts';
import { libraryView } from '../model/library-view.ts';
import { withLibrary } from './change-library.ts';

export const LONGEST_FOLDER_NAME = 160;

export const libraryItemToCue: Operation<[item: LibraryItem]> = (state, moment, { name, detail, content, type }) =>
  addCueToPlaylist(state, moment, { title: name, reference: detail, content, type });

export const publishLibraryItem: Operation<[account: Account, item: LibraryItem, detail?: string]> = (
  state,
  moment,
  account,
  item,
  detail = cueCategoryLabel(item.type),
) => publishContent(state, moment, account, { kind: 'library', title: item.name, detail, item });

/** What was done, and then these items published, if the administrator shares what is new. */
export function andPublished(
  done: Required<Pick<Outcome, 'state' | 'say'>>,
  moment: Moment,
  account: Account,
  items: readonly LibraryItem[],
  detail?: string,
): Outcome {
  let outcome = done;
  for (const item of items) {
    const { state, say } = publishLibraryItem(outcome.state, moment, account, item, detail);
    if (state && say) outcome = { state, say };
  }
  return outcome;
}

/** What is written next is of the type in sight. A half-written item stays as it is. */
function withTypeShown(state: State, type: CueType): State {
  const { newItem } = state.library;
  const isEmpty = !newItem.name && !newItem.content;
  return withLibrary(state, { type, newItem: isEmpty ? { ...newItem, type } : newItem });
}

export const addLibraryItem: Operation<[account: Account, fields: NewLibraryItem]> = (
  state,
  moment,
  account,
  fields,
) => {
  const item = { ...fields, id: moment.newId('library') };
  const { type } = item;
  const added = withLibrary(withTypeShown(state, type), { items: [item, ...state.library.items] });
  return andPublished({ state: added, say: `${item.name} added to Library` }, moment, account, [item]);
};

export const saveCustomLibraryItem: Operation<[account: Account]> = (state, moment, account) => {
  const { newItem } = state.library;
  const [name, content] = [newItem.name.trim(), newItem.content.trim()];
  if (!name || !content) return { say: 'Add a name and content before saving to Library' };
  const emptied = withLibrary(state, { newItem: { ...emptyItemForm, type: newItem.type } });
  return addLibraryItem(emptied, moment, account, {
    ...newItem,
    name,
    content,
    detail: newItem.detail.trim() || 'Custom',
  });
};

export const showLibraryType: Operation<[type: CueType]> = (state, _, type) => ({
  state: withTypeShown(state, type),
  say: `${cueCategoryLabel(type)} library selected`,
});

/** Files items under a folder, or under none. What was a pack's or published becomes the account's own. */
export const moveLibraryItems: Operation<[account: Account, ids: readonly string[], folder: string]> = (
  state,
  _,
  account,
  ids,
  name,
) => {
  const wanted = new Set(ids);
  const folder = name.slice(0, LONGEST_FOLDER_NAME);
  const moved = libraryView(state, account).items.flatMap((item) => (wanted.has(item.id) ? { ...item, folder } : []));
  if (moved.length === 0) return {};
  return {
    state: withLibrary(state, { items: uniqueById(moved, state.library.items) }),
    say: `${moved.length} library items moved to ${folder || 'root'}`,
  };
};
