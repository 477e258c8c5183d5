import { type KeyboardEvent, type PointerEvent, type RefObject, useRef, useState } from 'react';
import { sameContent } from '../../../../shared/keep.ts';
import { holdPointer } from '../../../kit/hold-pointer.ts';
import { runAfterDeleteConfirmation } from '../../../kit/index.ts';
import { isTypingTarget } from '../../../recorder/engine/typing-target.ts';
import { randomUuid } from '../../../shell/engine/moment.ts';
import { type SongClip, type SongNote, snapToGrid } from '../../model/arrangement.ts';
import {
  fittedInto,
  idsOf,
  moveNotes,
  type NoteSelection,
  notesInBox,
  pastedNotes,
  type RollPoint,
  repeatedNotes,
  resizeNotes,
  selectedOf,
  withoutNotes,
} from '../../model/note-edits.ts';
import { fullyTo, quantizeNotes } from '../../model/quantize.ts';
import { patchClip, replaceClip } from '../../model/song-edits.ts';
import { takeKey } from '../key-table.ts';
import { useLocked, useStudio, useView } from '../use-studio.ts';

export const tools = { draw: 'Draw', select: 'Select', erase: 'Erase' };

/** Pixels at a note's end that resize it. */
const HANDLE = 8;
const NONE: NoteSelection = new Set();

type Notes = readonly SongNote[];
/** Pixels a beat, and a key. */
export type RollScale = { readonly zoom: number; readonly keyHeight: number };

/** What pointer and keys do in the piano roll. A drag shows a working copy, and is one edit when it ends. */
export function usePianoRoll(clip: SongClip, { zoom, keyHeight }: RollScale, root: RefObject<HTMLElement | null>) {
  const studio = useStudio();
  const [locked, grid] = [useLocked(), useView('grid')];
  const [tool, setTool] = useState<keyof typeof tools>('draw');
  const [chosen, setChosen] = useState({ clip: clip.id, ids: NONE });
  const [working, setWorking] = useState<Notes>();
  const [box, setBox] = useState<readonly [RollPoint, RollPoint]>();
  const clipboard = useRef<Notes>([]);
  const notes = working ?? clip.notes;
  const selected = selectedOf(notes, chosen.clip === clip.id ? chosen.ids : NONE);
  const selection = idsOf(selected);

  const select = (ids: NoteSelection) => setChosen({ clip: clip.id, ids });
  const newest = () => studio.selectedClip?.notes ?? clip.notes;
  const write = (next: Notes) => {
    if (!studio.studioLocked && !sameContent(next, newest())) studio.edit(patchClip(clip.id, { notes: next }));
  };
  /** First of all at a press: a number that was being typed still belongs to the note that was selected. */
  const takeFocus = () => root.current?.focus({ preventScroll: true });
  const add = (added: Notes) => {
    write([...newest(), ...added]);
    select(idsOf(added));
  };
  const remove = (ids = selection, text = 'Delete selected MIDI notes') => {
    const change = replaceClip(clip.id, (newest) => ({ ...newest, notes: withoutNotes(newest.notes, ids) }));
    if (ids.size > 0) void runAfterDeleteConfirmation(() => studio.edit(change), text, root.current?.ownerDocument);
  };
  const quantize = () => write(quantizeNotes(clip.notes, clip, fullyTo(grid), [...selection]));
  const selectAll = () => select(idsOf(clip.notes));

  /** Tells how many beats and semitones the pointer has gone. */
  function follow(press: PointerEvent, move: (beats: number, semitones: number) => void, end: (how: string) => void) {
    if (!root.current) return;
    holdPointer(root.current, press, {
      move: ({ clientX, clientY }) =>
        move((clientX - press.clientX) / zoom, Math.round((press.clientY - clientY) / keyHeight)),
      givesBackWhenLost: true,
      giveBack: () => select(NONE),
      end,
    });
  }

  function pressLane(press: PointerEvent<HTMLElement>): void {
    if (press.button !== 0 || press.target !== press.currentTarget || locked) return;
    takeFocus();
    const { left, top } = press.currentTarget.getBoundingClientRect();
    const at = { beat: (press.clientX - left) / zoom, pitch: 127 - Math.floor((press.clientY - top) / keyHeight) };
    if (tool === 'draw')
      follow(
        press,
        () => {},
        (how) => how !== 'given back' && draw(at),
      );
    if (tool !== 'select') return;
    select(NONE);
    const stretch = (beats: number, semitones: number) => {
      const corner = { beat: at.beat + beats, pitch: at.pitch + semitones };
      setBox([at, corner]);
      select(idsOf(notesInBox(clip.notes, at, corner)));
    };
    follow(press, stretch, () => setBox(undefined));
  }

  function draw({ beat, pitch }: RollPoint): void {
    const { noteLength: length, velocity } = studio.view.get();
    const drawn = fittedInto(clip.length, { id: randomUuid(), beat: snapToGrid(beat, grid), length, pitch, velocity });
    if (drawn.length === 0) return;
    add(drawn);
    void studio.preview(pitch, 0.25);
  }

  function pressNote(press: PointerEvent<HTMLElement>, note: SongNote): void {
    if (press.button !== 0) return;
    takeFocus();
    const own = new Set([note.id]);
    if (tool === 'erase' && !locked)
      return void follow(
        press,
        () => {},
        (how) => how === 'clicked' && remove(own, 'Delete MIDI note'),
      );
    const isIn = selection.has(note.id);
    const toggled = isIn ? idsOf(withoutNotes(selected, own)) : new Set([...selection, note.id]);
    const pressed = press.ctrlKey || press.metaKey ? toggled : isIn ? selection : own;
    const copies =
      press.altKey && !locked ? selectedOf(newest(), pressed).map((one) => ({ ...one, id: randomUuid() })) : [];
    const ids = copies.length > 0 ? idsOf(copies) : pressed;
    select(ids);
    if (locked) return;

    const { right, width } = press.currentTarget.getBoundingClientRect();
    // A short note must still have a place to be moved by.
    const resizes = right - press.clientX <= Math.min(HANDLE, width / 2);
    const pattern = { length: clip.length, notes: [...newest(), ...copies] };
    let dragged: Notes = pattern.notes;
    setWorking(dragged);
    const drag = (beats: number, semitones: number) => {
      const delta = snapToGrid(note.beat + beats, grid) - note.beat;
      dragged = resizes ? resizeNotes(pattern, ids, delta) : moveNotes(pattern, ids, delta, semitones);
      setWorking(dragged);
    };
    follow(press, drag, (how) => {
      if (how !== 'given back') write(dragged);
      setWorking(undefined);
    });
  }

  function pressKey(press: KeyboardEvent<HTMLElement>): void {
    if (isTypingTarget(press.target as HTMLElement)) return;
    const unlocked = (action: () => void) => !locked && action;
    const nudge = (beats: number, semitones: number) =>
      unlocked(() => write(moveNotes(clip, selection, beats, semitones)));
    const copy = () => {
      clipboard.current = selected;
    };
    const leap = press.shiftKey ? 12 : 1;
    const cursor = Math.max(0, studio.engine.position - clip.start);
    takeKey(press, {
      'ctrl+a': selectAll,
      'ctrl+c': copy,
      'ctrl+x': unlocked(() => {
        copy();
        remove();
      }),
      'ctrl+v': unlocked(() => add(pastedNotes(clipboard.current, cursor, clip.length, randomUuid))),
      'ctrl+d': unlocked(() => write([...clip.notes, ...repeatedNotes(selected, clip.length, randomUuid)])),
      delete: unlocked(remove),
      backspace: unlocked(remove),
      arrowup: nudge(0, leap),
      arrowdown: nudge(0, -leap),
      arrowleft: nudge(-grid, 0),
      arrowright: nudge(grid, 0),
      q: unlocked(quantize),
      d: () => setTool('draw'),
      s: () => setTool('select'),
      e: () => setTool('erase'),
      escape() {
        select(NONE);
        studio.engine.panicMidi();
      },
    });
  }

  return {
    notes,
    selected,
    selection,
    box,
    tool,
    setTool,
    write,
    remove,
    quantize,
    selectAll,
    pressLane,
    pressNote,
    pressKey,
  };
}

export type Roll = ReturnType<typeof usePianoRoll>;
