import { type SingerRole, singerRoleLabel } from '../../queue/model/singer-role.ts';
import { appendLine } from '../../queue/model/song-lines.ts';
import type { Account } from '../../shell/model/account.ts';
import type { Operation } from '../../shell/operation.ts';
import { restorePanel } from '../../shell/operations/panels.ts';
import type { State } from '../../state.ts';
import type { LibraryItem, NewLibraryItem } from '../model/library-item.ts';
import { onTheTable } from '../model/library-state.ts';
import { focusedSection, NEW_SECTION, newSongDraft, type SongDraft } from '../model/song-draft.ts';
import { COUNTERPARTS_FOLDER, HYMNAL_INITIALS } from '../model/song-pack-catalog.ts';
import {
  markerLine,
  type SectionText,
  songTextFromSections,
  splitAtHeaders,
  splitSongSections,
} from '../model/song-text.ts';
import { withLibrary } from './change-library.ts';
import { addLibraryItem, andPublished } from './items.ts';

const withDraft = (state: State, part: Partial<SongDraft>): State =>
  withLibrary(state, { songDraft: { ...state.library.songDraft, ...part } });

export const patchSongDraft: Operation<[part: Partial<SongDraft>]> = (state, _, part) => ({
  state: withDraft(state, part),
});

export const startNewSong: Operation = (state, { newId }) => ({
  state: withLibrary(state, onTheTable(newSongDraft(newId), null)),
});

/** Brings the Song Builder to the front with this song. A cue may come as an item, under its own id. */
export const openSongInBuilder: Operation<[item: LibraryItem]> = (
  state,
  moment,
  { id, name, detail, content, type },
) => {
  if (type !== 'song') return {};
  const [first = { label: 'Verse', content }, ...others] = splitSongSections(content);
  const sections = [first, ...others].map((section) => ({ ...section, id: moment.newId('song-section') }));
  const draft = { title: name, detail, sectionLabel: first.label, sectionText: '', sections };
  const shown = restorePanel(state, moment, 'library-songs').state ?? state;
  return {
    state: {
      ...withLibrary(shown, { ...onTheTable(draft, id), type }),
      workspace: { ...shown.workspace, active: 'library' },
    },
    say: `${name} opened in Song Builder`,
  };
};

export const addSongSection: Operation = (state, { newId }) => {
  const { sectionLabel, sectionText, sections } = state.library.songDraft;
  const section = { id: newId('song-section'), label: sectionLabel, content: sectionText };
  const added = withDraft(state, { sections: [...sections, section], sectionText: '' });
  return { state: withLibrary(added, { activeSongSectionId: section.id }), say: `${section.label} section added` };
};

export const patchSongSection: Operation<[id: string, fields: Partial<SectionText>]> = (state, _, id, fields) => ({
  state: withDraft(state, {
    sections: state.library.songDraft.sections.map((section) =>
      section.id === id ? { ...section, ...fields } : section,
    ),
  }),
});

export const removeSongSection: Operation<[id: string]> = (state, _, id) => ({
  state: withDraft(state, { sections: state.library.songDraft.sections.filter((section) => section.id !== id) }),
  say: 'Song section removed',
});

/** Says who sings from here on, at the end of the section that the builder shows. */
export const addSingerRoleMarker: Operation<[role: SingerRole]> = (state, moment, role) => {
  const section = focusedSection(state.library.songDraft, state.library.activeSongSectionId);
  const content = appendLine(section.content, markerLine(role));
  return {
    ...(section.id === NEW_SECTION
      ? patchSongDraft(state, moment, { sectionText: content })
      : patchSongSection(state, moment, section.id, { content })),
    say: `${singerRoleLabel(role)} marker added`,
  };
};

/** Puts the song into the library and clears the table. */
export const saveSongDraft: Operation<[account: Account]> = (state, moment, account) => {
  const { songDraft, editingSongId } = state.library;
  // A whole song may have been pasted into one field, even into that of the section that is not added yet.
  const sections = [...songDraft.sections, focusedSection(songDraft, NEW_SECTION)].flatMap(splitAtHeaders);
  const name = songDraft.title.trim();
  if (!name || sections.length === 0) return { say: 'Add a song title and at least one section' };
  const song: NewLibraryItem = {
    name,
    type: 'song',
    detail: songDraft.detail.trim() || `${sections.length} sections`,
    content: songTextFromSections(sections),
  };
  const cleared = startNewSong(state, moment).state ?? state;
  return editingSongId
    ? saveEdits(cleared, moment, account, { ...song, id: editingSongId })
    : addLibraryItem(cleared, moment, account, song);
};

/** A song that came from a pack, a publication or a cue becomes the account's own, under the same id. */
const saveEdits: Operation<[account: Account, song: LibraryItem]> = (state, moment, account, song) => {
  const { items } = state.library;
  const stored = items.find(({ id }) => id === song.id);
  const folder = stored?.folder ?? (song.detail.includes(HYMNAL_INITIALS) ? COUNTERPARTS_FOLDER : 'Custom Songs');
  const item = { ...stored, ...song, folder };
  const saved = withLibrary(state, {
    items: stored ? items.map((one) => (one === stored ? item : one)) : [item, ...items],
  });
  return andPublished(
    { state: saved, say: `${item.name} updated in Library` },
    moment,
    account,
    [item],
    'Updated song',
  );
};
