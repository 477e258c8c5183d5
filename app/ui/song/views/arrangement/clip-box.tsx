/*
 * Draws one clip as a button placed by its start, length and lane, with a waveform when it has an
 * asset and a sketch of its notes when not. A click selects it, a right click selects it and opens
 * its menu, and a drag carries its id to the lane it is dropped on, which makes the edit. Menu
 * entries change the song through the studio and are disabled while it is locked. The waveform is
 * fetched asynchronously; the note sketch is worked out while drawing.
 */
import { type MouseEvent, memo, useEffect, useState } from 'react';
import { useClipMenu } from '../../../recorder/views/clip-menu.ts';
import { canSplitAt, endOf, type SongClip } from '../../model/arrangement.ts';
import { addCopy, chooseTake, patchClip, type SongEdit, setLoopRange, splitClip } from '../../model/song-edits.ts';
import { LANE_HEIGHT } from '../../model/track-rows.ts';
import { askToDeleteClip } from '../song-shortcuts.ts';
import { useLocked, useOfStudio, useSong, useStudio, useView } from '../use-studio.ts';
import css from './arrangement.module.css';

/**
 * While something is dragged over a lane, the browser shows only the types, not the data. So a
 * type of its own is what lets a lane recognize a clip before the drop.
 */
export const CLIP_DRAG = 'application/x-corvellan-song-clip';
/** Also there when Alt was held as the drag began. */
export const COPY_DRAG = 'application/x-corvellan-song-copy';

/**
 * At a zoom of 20, a quarter beat from beat 4 has `left` 80 and would be 5 wide; it is given 8 so
 * that it can still be seen and grabbed.
 */
export const placeInLane = (start: number, beats: number, lane: number, zoom: number) => ({
  left: start * zoom,
  top: lane * LANE_HEIGHT + 2,
  width: Math.max(8, beats * zoom),
});

export const ClipBox = memo(function ClipBox({ clip, lane }: { readonly clip: SongClip; readonly lane: number }) {
  const studio = useStudio();
  const openMenu = useClipMenu();
  const [zoom, locked] = [useView('zoom'), useLocked()];
  const isSelected = useOfStudio(({ view }) => view.get().clip === clip.id);
  // The track is chosen along with the clip, so the two never disagree after a click.
  const select = () => studio.view.change({ track: clip.track, clip: clip.id });

  const openClipMenu = (click: MouseEvent<HTMLElement>) => {
    // The clip's own document, which need not be the global one when the arrangement is in another
    // window. It is taken now, because `currentTarget` is cleared after the event.
    const page = click.currentTarget.ownerDocument;
    // The position as the menu opens. The split uses this one even if playback has moved on by the
    // time the entry is chosen, and so matches the test that enabled the entry.
    const { position } = studio.engine;
    // `barred` is for entries with a condition of their own on top of the lock, such as a cursor
    // where the clip can't be split.
    const edit = (label: string, change: SongEdit, barred = false) => ({
      label,
      disabled: locked || barred,
      run: () => studio.edit(change),
    });
    select();
    openMenu(click, [
      // Its field is disabled then, and the typed letters would be commands.
      { label: 'Rename / clip settings', disabled: locked, run: () => focusClipName(page) },
      edit(clip.muted ? 'Unmute clip' : 'Mute clip', patchClip(clip.id, { muted: !clip.muted })),
      { label: 'Duplicate clip', disabled: locked, run: () => studio.duplicate(addCopy(clip)) },
      edit('Split at cursor', splitClip(clip.id, position), !canSplitAt(clip, position)),
      edit('Loop this clip', setLoopRange(clip.start, endOf(clip))),
      ...(clip.takeGroup ? [edit('Use this take', chooseTake(clip))] : []),
      { label: 'Delete clip…', disabled: locked, run: () => askToDeleteClip(studio, clip, page) },
    ]);
  };

  return (
    <button
      type="button"
      className={css.clip}
      style={placeInLane(clip.start, clip.length, lane, zoom)}
      aria-label={`Clip ${clip.name}`}
      aria-pressed={isSelected}
      data-muted={clip.muted || undefined}
      draggable={!locked}
      onDragStart={({ dataTransfer, altKey, currentTarget }) => {
        // Allows both effects, since whether it becomes a copy can still be decided at the drop.
        dataTransfer.effectAllowed = 'copyMove';
        dataTransfer.setData(CLIP_DRAG, clip.id);
        // The presence of this type is the message; its value is the same id.
        if (altKey) dataTransfer.setData(COPY_DRAG, clip.id);
        // It will begin where it is dropped.
        dataTransfer.setDragImage(currentTarget, 0, LANE_HEIGHT / 2);
      }}
      onClick={select}
      onContextMenu={openClipMenu}
    >
      <span>
        {clip.name}
        {clip.takeGroup && ` · ${clip.muted ? 'alternate' : 'active'}`}
      </span>
      {clip.asset ? (
        <ClipWaveform asset={clip.asset} offset={clip.offset} beats={clip.length} />
      ) : (
        <NoteSketch clip={clip} />
      )}
    </button>
  );
});

/** After the menu has given the focus back. */
function focusClipName(page: Document): void {
  // The frame is asked of the window that holds the page. If there is no such field by then,
  // nothing happens.
  page.defaultView?.requestAnimationFrame(() => {
    const field = page.querySelector<HTMLInputElement>('input[data-clip-name]');
    field?.scrollIntoView({ block: 'center' });
    field?.focus();
    field?.select();
  });
}

/** Peaks as a path in a box of as many columns, from -1 to 1. */
export const outlinePath = (peaks: readonly number[]): string =>
  peaks.map((peak, x) => `M${x} ${-peak.toFixed(2) - 0.01}h1V${Number(peak.toFixed(2)) + 0.01}h-1z`).join('');

function ClipWaveform({
  asset,
  offset,
  beats,
}: {
  readonly asset: string;
  readonly offset: number;
  readonly beats: number;
}) {
  const { assets } = useStudio().engine;
  // Seconds, as the outline is asked for in time: 8 beats at a tempo of 120 are 4 s. A change of
  // tempo therefore fetches the outline again.
  const duration = (beats * 60) / useSong('tempo');
  // The old outline stays until the new one arrives, so resizing a clip doesn't make it blink.
  const [peaks, setPeaks] = useState<readonly number[]>([]);
  useEffect(() => {
    // Each run of the effect has its own flag. A slow answer for an earlier offset or duration
    // then can't overwrite a later one, nor set state after the clip is gone.
    let isWanted = true;
    const show = (outline: readonly number[]) => isWanted && setPeaks(outline);
    // Playback says what is missing.
    assets.outline({ asset, offset, duration }).then(show, () => show([]));
    return () => {
      isWanted = false;
    };
  }, [assets, asset, offset, duration]);
  return (
    <svg aria-hidden="true" viewBox={`0 -1.1 ${peaks.length || 1} 2.2`} preserveAspectRatio="none">
      <path d={outlinePath(peaks)} />
    </svg>
  );
}

/** Over the pitches that it uses, an octave at least: over all 128, a note would be a hair. */
const NoteSketch = memo(function NoteSketch({ clip: { notes, length } }: { readonly clip: SongClip }) {
  // Pitch is drawn downwards from the highest note, which lies at 0. Without notes this is 0 and
  // the path is empty.
  const highest = notes.reduce((most, { pitch }) => Math.max(most, pitch), 0);
  // Pitches 60 and 64 span 5 rows, both ends counted.
  const span = notes.reduce((most, { pitch }) => Math.max(most, highest - pitch + 1), 1);
  // A span of 5 gets 12 rows, one of 20 gets 22. The view box starts at half the difference above
  // 0, -3.5 for the former, to put the notes near the middle.
  const rows = Math.max(12, span + 2);
  // Up to 16 rows a note is one row thick; at 32 it is two, so that wide ranges stay visible.
  const thick = Math.max(1, rows / 16);
  // A tenth of each note is left off its end, which keeps repeated notes of one pitch apart.
  const path = notes.map((note) => `M${note.beat} ${highest - note.pitch}h${note.length * 0.9}v${thick}H${note.beat}z`);
  return (
    <svg aria-hidden="true" viewBox={`0 ${(span - rows) / 2} ${length} ${rows + thick}`} preserveAspectRatio="none">
      <path d={path.join('')} />
    </svg>
  );
});
