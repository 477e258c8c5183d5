import { isFlag, isListOf, isNullOr, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { remembered } from '../../../shared/keep.ts';

export type SongSection = { readonly id: string; readonly label: string; readonly content: string };

/** A song on the builder's table. */
export type SongDraft = {
  readonly title: string;
  readonly detail: string;
  /** Of the section that is not added yet. */
  readonly sectionLabel: string;
  readonly sectionText: string;
  readonly sections: readonly SongSection[];
  /** The words that the song had when it was opened. */
  readonly opened?: string;
  /** It was opened from a cue, which may go without a verse for one Sunday. */
  readonly isOfCue?: boolean;
};

/** In the place of a section's id: the section that is not added yet. */
export const NEW_SECTION = 'new-section';

/** The section that the operator works on; the first when that one is gone. */
export function focusedSection(draft: SongDraft, id: string): SongSection {
  const unadded = { id: NEW_SECTION, label: draft.sectionLabel, content: draft.sectionText };
  if (id === NEW_SECTION) return unadded;
  return draft.sections.find((section) => section.id === id) ?? draft.sections[0] ?? unadded;
}

export function newSongDraft(newId: (prefix: string) => string): SongDraft {
  return {
    title: '',
    detail: '',
    sectionLabel: 'Verse',
    sectionText: '',
    sections: [
      { id: newId('draft-verse'), label: 'Verse', content: '' },
      { id: newId('draft-chorus'), label: 'Chorus', content: '' },
    ],
  };
}

export const isSongDraft = isRecordOf<SongDraft>({
  title: isText,
  detail: isText,
  sectionLabel: isText,
  sectionText: isText,
  sections: isListOf(isRecordOf<SongSection>({ id: isText, label: isText, content: isText })),
  opened: isOptional(isText),
  isOfCue: isOptional(isFlag),
});

/** What the builder keeps, as one: words without their song's id would be saved as another song. */
type SongAtWork = { readonly songDraft: SongDraft; readonly editingSongId: string | null };

export const isSongAtWork = isRecordOf<SongAtWork>({ songDraft: isSongDraft, editingSongId: isNullOr(isText) });

export const songAtWork = remembered(
  (songDraft: SongDraft, editingSongId: string | null): SongAtWork => ({ songDraft, editingSongId }),
);
