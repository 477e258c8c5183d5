import type { Cue, CueType, Playlist } from './cue.ts';

export type NewCueForm = {
  readonly title: string;
  readonly reference: string;
  readonly content: string;
  readonly type: CueType;
};

/** The running order, and where Preview stands in it. */
export type QueueState = {
  readonly playlists: readonly Playlist[];
  readonly activePlaylistId: string;
  readonly selectedCueId: string;
  /** The cue that was in Preview before, for Undo. */
  readonly lastSelectedCue: Cue | null;
  readonly selectedSongLineOffset: number;
  readonly linesPerScroll: number;
  readonly newCue: NewCueForm;
};
