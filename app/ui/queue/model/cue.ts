import type { Composition } from '../../program/model/composition.ts';

export type CueType = 'song' | 'bible' | 'media' | 'announcement';

/** One entry of the running order. */
export type Cue = {
  readonly id: string;
  /** The type's letter and the position at which the cue was made: S01, B12. It stays when the order changes. */
  readonly label: string;
  readonly type: CueType;
  readonly title: string;
  readonly reference: string;
  readonly content: string;
  /** `#rrggbb`, the colour of the cue's type. */
  readonly accent: string;
  readonly composition?: Composition;
};

export type Playlist = { readonly id: string; readonly name: string; readonly cues: readonly Cue[] };

export const cueAccentColors: Readonly<Record<CueType, string>> = {
  announcement: '#ff7a90',
  bible: '#f6c85f',
  media: '#70a7ff',
  song: '#42d392',
};
