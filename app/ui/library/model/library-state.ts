import { isRecordOf, isText } from '../../../shared/check.ts';
import type { MediaKind } from '../../ai-studio/model/request.ts';
import type { UserAsset } from '../../program/model/live-background.ts';
import type { Cue, CueType } from '../../queue/model/cue.ts';
import { type BibleVersion, bibleVersionList } from './bible-version.ts';
import { isItemType, type LibraryItem } from './library-item.ts';
import type { PluginImport } from './plugin-import.ts';
import { NEW_SECTION, newSongDraft, type SongDraft } from './song-draft.ts';
import { starterLibraryItems } from './starter.ts';

type NewItem = Pick<LibraryItem, 'name' | 'detail' | 'content' | 'type'>;
type NewTranslation = Pick<BibleVersion, 'id' | 'language' | 'name'>;

/** Everything that cues are made from, and how its workspace stands. */
export type LibraryState = {
  readonly items: readonly LibraryItem[];
  readonly installedPackIds: readonly string[];
  readonly translations: readonly BibleVersion[];
  readonly pluginImports: readonly PluginImport[];
  /** The account's own pictures and videos, newest first. Not saved: whoever stores the files lists them. */
  readonly userAssets: readonly UserAsset[];
  /** Which type and folder are listed. */
  readonly type: CueType;
  readonly folder: string;
  readonly search: string;
  readonly bibleReference: string;
  readonly bibleTranslation: string;
  /** What was looked up last. Not saved. */
  readonly passage: Cue | null;
  readonly newItem: NewItem;
  readonly newTranslation: NewTranslation;
  readonly songDraft: SongDraft;
  /** The song that the builder changes; `null`: a new one. */
  readonly editingSongId: string | null;
  readonly activeSongSectionId: string;
  /** What the AI Studio is asked for next. */
  readonly aiPrompt: string;
  readonly aiKind: MediaKind;
  readonly aiStyle: string;
  /** Pixels, `1536x1024`. */
  readonly aiSize: string;
  /** Seconds. */
  readonly aiVideoDuration: number;
};

/** Stands among the folders for no filter at all. */
export const ALL_FOLDERS = 'All';

export const emptyItemForm: NewItem = { name: '', detail: '', content: '', type: 'song' };
export const emptyTranslationForm: NewTranslation = { id: '', language: '', name: '' };

/** The Song Builder with this song before it, at its first section. */
export function onTheTable(songDraft: SongDraft, editingSongId: string | null) {
  return { songDraft, editingSongId, activeSongSectionId: songDraft.sections[0]?.id ?? NEW_SECTION };
}

export function initialLibrary(newId: (prefix: string) => string): LibraryState {
  return {
    items: starterLibraryItems,
    installedPackIds: [],
    translations: bibleVersionList,
    pluginImports: [],
    userAssets: [],
    type: 'song',
    folder: ALL_FOLDERS,
    search: '',
    bibleReference: 'John 3:16',
    bibleTranslation: 'web',
    passage: null,
    newItem: emptyItemForm,
    newTranslation: emptyTranslationForm,
    ...onTheTable(newSongDraft(newId), null),
    aiPrompt: '',
    aiKind: 'image',
    aiStyle: 'cinematic worship, modern church broadcast, soft haze, rich contrast',
    aiSize: '1536x1024',
    aiVideoDuration: 16,
  };
}

export const isNewItem = isRecordOf<NewItem>({ name: isText, detail: isText, content: isText, type: isItemType });

export const isNewTranslation = isRecordOf<NewTranslation>({ id: isText, language: isText, name: isText });
