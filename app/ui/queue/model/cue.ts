import { isListOf, isOneOf, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { type Composition, isComposition } from '../../program/model/composition.ts';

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
  /** Its link to a lighting scene. Only the rehearsal judges it: a cue must not be lost over a bad one. */
  readonly serviceCue?: unknown;
};

export type Playlist = { readonly id: string; readonly name: string; readonly cues: readonly Cue[] };

export const cueAccentColors: Readonly<Record<CueType, string>> = {
  announcement: '#ff7a90',
  bible: '#f6c85f',
  media: '#70a7ff',
  song: '#42d392',
};

const letters: Readonly<Record<CueType, string>> = { announcement: 'A', bible: 'B', media: 'M', song: 'S' };

const categories: Readonly<Record<CueType, string>> = {
  announcement: 'Announcements',
  bible: 'Bible',
  media: 'Media',
  song: 'Songs',
};

/** `position` counts from 0. */
export function cueLabel(type: CueType, position: number): string {
  return `${letters[type]}${String(position + 1).padStart(2, '0')}`;
}

export function cueCategoryLabel(type: CueType): string {
  return categories[type];
}

export const isCue = isRecordOf<Omit<Cue, 'serviceCue'>>({
  id: isText,
  label: isText,
  type: isOneOf(['song', 'bible', 'media', 'announcement']),
  title: isText,
  reference: isText,
  content: isText,
  accent: isText,
  composition: isOptional(isComposition),
});

export const isPlaylist = isRecordOf<Playlist>({ id: isText, name: isText, cues: isListOf(isCue) });
