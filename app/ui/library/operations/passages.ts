import { cueOnAir } from '../../program/model/on-air.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { activeCues, selectedCue, withActiveCues } from '../../queue/model/playlists.ts';
import type { AwaitedCue } from '../../queue/model/queue-state.ts';
import { addCueToPlaylist, updateActivePlaylistCues } from '../../queue/operations/cues.ts';
import type { Account } from '../../shell/model/account.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { emptyTranslationForm } from '../model/library-state.ts';
import { addedVersion, versionCode } from '../model/translation-list.ts';
import { withLibrary } from './change-library.ts';
import { addLibraryItem } from './items.ts';

/** What a verse step moves: the looked-up passage, Program, or Preview. */
export type VerseStepTarget = 'result' | 'live' | 'selected';

export function cueAt(state: State, target: VerseStepTarget): Cue | null {
  if (target === 'result') return state.library.passage;
  return target === 'live' ? state.program.liveCue : selectedCue(state.queue);
}

export const withPassage = (state: State, passage: Cue): State =>
  withLibrary(state, { passage, bibleReference: passage.title });

export const showLookedUpPassage: Operation<[passage: Cue, versionName: string]> = (
  state,
  _,
  passage,
  versionName,
) => ({
  state: withLibrary(state, { passage }),
  say: `${passage.title} loaded from ${versionName}`,
});

export const addLookedUpPassage: Operation = (state, moment) => {
  const { passage } = state.library;
  return passage ? addCueToPlaylist(state, moment, passage) : { say: 'Look up a Bible passage before adding it' };
};

/** How things stood when a passage was asked for: it comes later, and meanwhile the operator may have gone on. */
export type PassageRequest = {
  /** The cue that it will be. */
  readonly cueId: string;
  readonly playlistId: string;
  /** It stands behind these. */
  readonly behind: readonly string[];
  /** While one of these is in Preview, the passage comes there. */
  readonly previewIds: readonly string[];
  /** What the reference field said. */
  readonly typed: string;
};

/** `awaited`: cues that were asked for before, and haven't come yet. */
export const requestPassage = (
  { queue, library }: State,
  cueId: string,
  awaited: readonly string[] = [],
): PassageRequest => ({
  cueId,
  playlistId: queue.activePlaylistId,
  behind: [...activeCues(queue).map(({ id }) => id), ...awaited],
  previewIds: [queue.selectedCueId, ...awaited],
  typed: library.bibleReference,
});

export const awaitPassage: Operation<[passage: Omit<AwaitedCue, 'askedAt'> | null]> = (state, { now }, passage) => ({
  state: { ...state, queue: { ...state.queue, awaited: passage && { ...passage, askedAt: now } } },
});

/** Puts a passage where it was asked for: at the end of the playlist, as that was then. */
export const addPassageToPlaylist: Operation<[passage: Cue, request?: PassageRequest]> = (
  state,
  moment,
  passage,
  request = requestPassage(state, moment.newId('cue')),
) => {
  const { playlists, activePlaylistId, selectedCueId, selectedSongLineOffset, newCue } = state.queue;
  const playlistId = playlists.some(({ id }) => id === request.playlistId) ? request.playlistId : activePlaylistId;
  const there = { ...state, queue: { ...state.queue, activePlaylistId: playlistId } };
  const { queue } = addCueToPlaylist(there, { ...moment, newId: () => request.cueId }, passage).state ?? there;
  const [cues, added] = [activeCues(queue).slice(0, -1), activeCues(queue).slice(-1)];
  const isSameList = playlistId === request.playlistId;
  const place = isSameList ? cues.findLastIndex(({ id }) => request.behind.includes(id)) + 1 : cues.length;
  const isExpected = activePlaylistId === playlistId && request.previewIds.includes(selectedCueId);
  const { bibleReference } = state.library;
  return {
    state: {
      ...withLibrary(state, {
        passage,
        bibleReference: bibleReference === request.typed ? passage.title : bibleReference,
      }),
      queue: {
        ...withActiveCues(queue, cues.toSpliced(place, 0, ...added)),
        newCue,
        ...(!isExpected && { activePlaylistId, selectedCueId, selectedSongLineOffset }),
      },
    },
    say: `${passage.title} added to Playlist`,
  };
};

export const saveLookedUpPassage: Operation<[account: Account]> = (state, moment, account) => {
  const { passage } = state.library;
  if (!passage) return { say: 'Look up a Bible passage before saving it' };
  const { title, reference, content } = passage;
  return addLibraryItem(state, moment, account, { name: title, detail: reference, content, type: 'bible' });
};

/**
 * Puts a verse in the place of the one that a step set out from. The operator may have gone on while it loaded: then it
 * must neither overwrite the song now in Preview nor push aside what was taken to Program.
 */
export const replaceVerse: Operation<[target: VerseStepTarget, from: Cue, verse: Cue]> = (
  state,
  moment,
  target,
  from,
  verse,
) => {
  const { title, reference, content } = verse;
  const say = `${title} loaded`;
  const isUnmoved = (cue: Cue | null) => cue?.id === from.id && cue.title === from.title;
  if (target === 'selected') {
    if (!activeCues(state.queue).some(isUnmoved)) return {};
    const step = (cue: Cue) => (isUnmoved(cue) ? { ...cue, title, reference, content } : cue);
    return { ...updateActivePlaylistCues(state, moment, (cues) => cues.map(step)), say };
  }
  if (!isUnmoved(cueAt(state, target))) return {};
  if (target === 'result') return { state: withPassage(state, verse), say };
  const program = { ...state.program, ...cueOnAir(state, verse, moment.now), lastTake: null };
  return { state: { ...state, program }, say };
};

export const addBibleVersion: Operation = (state) => {
  const { newTranslation, translations } = state.library;
  const version = addedVersion(versionCode(newTranslation.id), newTranslation.name, newTranslation.language);
  const code = version.id.toUpperCase();
  if (!code || !version.name) return { say: 'Add a Bible version code and name' };
  if (translations.some(({ id }) => id === version.id)) return { say: `${code} is already in Bible versions` };
  return {
    state: withLibrary(state, {
      translations: [...translations, version],
      newTranslation: emptyTranslationForm,
      bibleTranslation: version.id,
    }),
    say: `${code} added to Bible versions`,
  };
};
