import type { KeyboardEvent } from 'react';
import { clamp } from '../../../shared/clamp.ts';
import { confirmStep, runAfterDeleteConfirmation } from '../../kit/index.ts';
import { isTypingTarget } from '../../recorder/engine/typing-target.ts';
import type { Studio } from '../engine/studio.ts';
import { ZOOM } from '../engine/studio-view.ts';
import { BEATS_A_BAR, canSplitAt, type SongClip } from '../model/arrangement.ts';
import { fullyTo, quantizeNotes } from '../model/quantize.ts';
import { addCopy, deleteClip, patchClip, patchSong, type SongEdit, splitClip } from '../model/song-edits.ts';
import { type KeyTable, takeKey } from './key-table.ts';

export const askToDeleteClip = (studio: Studio, { id }: SongClip, page: Document, text = 'Delete clip'): void =>
  void runAfterDeleteConfirmation(() => studio.edit(deleteClip(id)), text, page);

/** Whoever takes back a recorded part note by note presses often, and would suddenly have another song. */
export async function undoSongStep({ engine }: Studio, page: Document): Promise<void> {
  const { songBefore } = engine.history;
  const question = {
    title: 'Bring back the song before this one?',
    text: `Nothing is left to undo in this song. “${songBefore?.name || 'Song'}” takes its place, and Redo brings it again.`,
    yes: 'Bring back',
    tone: 'primary',
  } as const;
  if (!songBefore || (await confirmStep(question, page))) engine.step('undo');
}

export function handleSongShortcut(press: KeyboardEvent<HTMLElement>, studio: Studio, chooseAudio: () => void): void {
  const target = press.target as HTMLElement;
  const isUndoOfControl = (press.ctrlKey || press.metaKey) && target.matches('[type="range"], [type="checkbox"]');
  if (isTypingTarget(target) && !isUndoOfControl) return;
  // Only Tab leaves the focus on a button, and it must be possible to press it.
  if (target.matches('button, summary') && [' ', 'Enter'].includes(press.key)) press.stopPropagation();
  else takeKey(press, { ...transportKeys(studio, press.shiftKey), ...editingKeys(studio, press, chooseAudio) });
}

function transportKeys(studio: Studio, shift: boolean): KeyTable {
  const { engine, view, isBusy, isRecording, studioLocked } = studio;
  const { zoom, grid, helpShown } = view.get();
  const seek = (beat: number) => !isBusy && !isRecording && (() => engine.seek(beat));
  const step = shift ? BEATS_A_BAR : grid;
  const zoomBy = (pixels: number) => () => view.change({ zoom: clamp(zoom + pixels, ZOOM.min, ZOOM.max) });
  const toggleHelp = () => view.change({ helpShown: !helpShown });
  return {
    space: !isBusy && (() => (isRecording ? studio.stop() : studio.playOrPause())),
    enter: !isBusy && (() => studio.stop()),
    r: !studioLocked && (() => studio.record(false)),
    home: seek(0),
    end: seek(engine.song.length),
    arrowleft: seek(engine.position - step),
    arrowright: seek(engine.position + step),
    '+': zoomBy(8),
    '=': zoomBy(8),
    '-': zoomBy(-8),
    f1: toggleHelp,
    '?': toggleHelp,
    escape() {
      engine.panicMidi();
      view.change({ helpShown: false, clip: undefined });
    },
  };
}

function editingKeys(studio: Studio, press: KeyboardEvent<HTMLElement>, chooseAudio: () => void): KeyTable {
  const { engine, view, files, selectedClip: clip } = studio;
  const { song, position } = engine;
  const { clipClipboard, grid } = view.get();
  const page = press.currentTarget.ownerDocument;
  const unlocked = (action: () => void) => !studio.studioLocked && action;
  const edit = (change: SongEdit) => unlocked(() => studio.edit(change));
  const copy = () => view.change({ clipClipboard: clip });
  const remove = clip && unlocked(() => askToDeleteClip(studio, clip, page));
  return {
    'ctrl+z': unlocked(() => (press.shiftKey ? engine.step('redo') : void undoSongStep(studio, page))),
    'ctrl+y': unlocked(() => engine.step('redo')),
    'ctrl+alt+s': unlocked(() => studio.run(() => files.saveSongPackage())),
    'ctrl+i': unlocked(chooseAudio),
    'ctrl+c': clip && copy,
    'ctrl+x':
      clip &&
      unlocked(() => {
        copy();
        askToDeleteClip(studio, clip, page, 'Cut clip');
      }),
    'ctrl+v': clipClipboard && edit(addCopy(clipClipboard, studio.snappedCursor)),
    'ctrl+d': clip && unlocked(() => studio.duplicate(addCopy(clip))),
    delete: remove,
    backspace: remove,
    s: clip && canSplitAt(clip, position) && edit(splitClip(clip.id, position)),
    m: clip && edit(patchClip(clip.id, { muted: !clip.muted })),
    q:
      clip &&
      !clip.asset &&
      unlocked(() => studio.edit(patchClip(clip.id, { notes: quantizeNotes(clip.notes, clip, fullyTo(grid)) }))),
    l: edit(patchSong({ loop: !song.loop })),
    c: edit(patchSong({ metronome: !song.metronome })),
  };
}
