/*
 * Picks and edits the notes of a clip without changing the objects it is given. A selection holds
 * note ids, not notes, so it outlives edits that replace the note objects. Moving, resizing and
 * patching share one helper that keeps the list's order and hands unselected notes on as they are.
 * Pasting and repeating return only the new notes, which the caller has to add to the old ones.
 */
import { clamp } from '../../../shared/clamp.ts';
import { SHORTEST_BEATS, type SongClip, type SongNote } from './arrangement.ts';

type Notes = readonly SongNote[];
type Pattern = Pick<SongClip, 'notes' | 'length'>;
export type NoteSelection = ReadonlySet<string>;

const changeSelected = (notes: Notes, ids: NoteSelection, change: (note: SongNote) => Partial<SongNote>): Notes =>
  notes.map((note) => (ids.has(note.id) ? { ...note, ...change(note) } : note));

export const selectedOf = (notes: Notes, ids: NoteSelection): Notes => notes.filter(({ id }) => ids.has(id));
export const idsOf = (notes: Notes): NoteSelection => new Set(notes.map(({ id }) => id));
export const withoutNotes = (notes: Notes, ids: NoteSelection): Notes => notes.filter(({ id }) => !ids.has(id));

export const patchNote = (notes: Notes, id: string, fields: Partial<SongNote>): Notes =>
  changeSelected(notes, new Set([id]), () => fields);

/** Each stops by itself at the clip's ends and the keyboard's. */
export const moveNotes = ({ notes, length }: Pattern, ids: NoteSelection, beats: number, semitones: number): Notes =>
  changeSelected(notes, ids, (note) => ({
    beat: clamp(note.beat + beats, 0, Math.max(0, length - note.length)),
    pitch: clamp(note.pitch + semitones, 0, 127),
  }));

/**
 * `beats` is a change, not the new length. In a clip of 4, a note at 3 with length 0.5, grown by
 * 2, gets min(1, 2.5) = 1. The outer `max` has the last word, so the shortest length wins over the
 * clip's end.
 */
export const resizeNotes = ({ notes, length }: Pattern, ids: NoteSelection, beats: number): Notes =>
  changeSelected(notes, ids, (note) => ({
    length: Math.max(SHORTEST_BEATS, Math.min(length - note.beat, note.length + beats)),
  }));

/** Ends with the clip at the latest; nothing where the clip has ended already. */
export function fittedInto(room: number, note: SongNote): Notes {
  const length = Math.min(note.length, room - note.beat);
  return length < SHORTEST_BEATS ? [] : [{ ...note, length }];
}

/**
 * Infinity for an empty list, which does no harm below: pasting and repeating then have no note to
 * apply it to.
 */
const firstBeatOf = (notes: Notes) =>
  notes.reduce((first, { beat }) => Math.min(first, beat), Number.POSITIVE_INFINITY);

/** The earliest of them lands on `beat`. */
export function pastedNotes(copied: Notes, beat: number, room: number, newId: () => string): Notes {
  const first = firstBeatOf(copied);
  // Distances between the notes stay: starts at 2 and 3.5, pasted at 8, land on 8 and 9.5.
  // `flatMap` drops a note for which `fittedInto` returns an empty list.
  return copied.flatMap((note) => fittedInto(room, { ...note, id: newId(), beat: beat + (note.beat - first) }));
}

/** The same again right behind them, as far as there is room. */
export function repeatedNotes(notes: Notes, room: number, newId: () => string): Notes {
  // From the first start to the last end: notes from 1 to 2 and 2 to 3 span 2, so their copies
  // start at 3 and 4.
  const span = notes.reduce((last, { beat, length }) => Math.max(last, beat + length), 0) - firstBeatOf(notes);
  // Unlike in pasting, a copy that doesn't fit is left out, not shortened. The 1e-9 forgives
  // rounding in the sums.
  return notes
    .map((note) => ({ ...note, id: newId(), beat: note.beat + span }))
    .filter(({ beat, length }) => beat + length <= room + 1e-9);
}

export type RollPoint = { readonly beat: number; readonly pitch: number };

/** What a box between two corners touches. */
export const notesInBox = (notes: Notes, one: RollPoint, other: RollPoint): Notes =>
  notes.filter(
    ({ beat, length, pitch }) =>
      beat + length >= Math.min(one.beat, other.beat) &&
      beat <= Math.max(one.beat, other.beat) &&
      pitch >= Math.min(one.pitch, other.pitch) &&
      pitch <= Math.max(one.pitch, other.pitch),
  );

export const noteAtStep = (notes: Notes, pitch: number, beat: number): SongNote | undefined =>
  notes.find((note) => note.pitch === pitch && Math.abs(note.beat - beat) < 0.0001);
