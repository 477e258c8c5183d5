/*
 * Draws the notes of a piano roll, the selection box, the playhead and a velocity slider for each
 * drawn note. Beats become pixels across by the zoom, and pitches become rows counted down from
 * 127. Presses go to the roll, which holds the tool, the selection and the notes to show; only
 * velocity changes are written from here. The playhead follows the engine by itself, outside
 * React's rendering.
 */
import { useEffect, useRef } from 'react';
import { Playhead } from '../../../kit/index.ts';
import type { Sight } from '../../../recorder/views/use-sight.ts';
import type { SongClip } from '../../model/arrangement.ts';
import { pitchName } from '../../model/instruments.ts';
import { patchNote } from '../../model/note-edits.ts';
import { useLocked, useStudio } from '../use-studio.ts';
import css from './piano-roll.module.css';
import type { Roll, RollScale } from './use-piano-roll.ts';

type RollLanesProps = RollScale & { readonly clip: SongClip; readonly roll: Roll; readonly sight: Sight };

/** The notes that are in sight, and their velocities below them. */
export function RollLanes({ clip, roll, zoom, keyHeight, sight }: RollLanesProps) {
  const locked = useLocked();
  // Only notes that overlap the visible stretch are rendered. At zoom 80 with 400 to 1200 px in
  // sight, a note from beat 4 to 5 ends exactly at 400 and is left out, while one from 4.5 to 5.5
  // reaches 440 and is drawn.
  const notes = roll.notes.filter(
    ({ beat, length }) => beat * zoom < sight.across.end && (beat + length) * zoom > sight.across.start,
  );
  // The highest pitch is the top row: with keys of 20 px, pitch 60 starts at (127 - 60) * 20 =
  // 1340 px.
  const topOf = (pitch: number) => (127 - pitch) * keyHeight;
  // Two corners in whatever order the drag made them, hence the min, max and abs below; without a
  // box both are undefined. The rows of both corners count, so pitches 60 and 64 make a box of 5
  // rows, not 4.
  const [one, other] = roll.box ?? [];
  return (
    <>
      <div className={css.lane} data-tool={locked ? undefined : roll.tool} onPointerDown={roll.pressLane}>
        {notes.map((note) => (
          <button
            key={note.id}
            type="button"
            tabIndex={-1}
            className={css.note}
            style={{
              left: note.beat * zoom,
              top: topOf(note.pitch) + 1,
              width: Math.max(7, note.length * zoom),
              opacity: 0.45 + 0.55 * note.velocity,
            }}
            aria-label={`Note ${note.pitch} at ${note.beat}`}
            aria-pressed={roll.selection.has(note.id)}
            onPointerDown={(press) => roll.pressNote(press, note)}
          >
            {note.length * zoom > 36 && pitchName(note.pitch)}
          </button>
        ))}
        {one && other && (
          <div
            className={css.box}
            style={{
              left: Math.min(one.beat, other.beat) * zoom,
              top: topOf(Math.max(one.pitch, other.pitch)),
              width: Math.abs(one.beat - other.beat) * zoom,
              height: (Math.abs(one.pitch - other.pitch) + 1) * keyHeight,
            }}
          />
        )}
        <RollPlayhead start={clip.start} zoom={zoom} />
      </div>
      <span className={css.foot}>Velocity</span>
      <fieldset className={css.velocities} aria-label="Note velocities">
        {notes.map(({ id, beat, velocity }) => (
          <input
            key={id}
            type="range"
            aria-label={`Velocity ${id}`}
            data-selected={roll.selection.has(id) || undefined}
            style={{ left: beat * zoom, ...{ '--level': velocity } }}
            {...{ min: 0.001, max: 1, step: 0.001, value: velocity, disabled: locked }}
            onChange={({ target }) => roll.write(patchNote(clip.notes, id, { velocity: target.valueAsNumber }))}
          />
        ))}
      </fieldset>
    </>
  );
}

function RollPlayhead({ start, zoom }: { readonly start: number; readonly zoom: number }) {
  const { engine } = useStudio();
  const line = useRef<HTMLDivElement>(null);
  // The position can change many times a second, so the line is moved by setting its style
  // directly instead of rendering the roll again.
  useEffect(() => {
    // The engine counts in song beats and the lane from the clip's start: position 6 in a clip
    // from beat 4 at zoom 80 gives 160 px.
    const move = () => line.current?.style.setProperty('translate', `${(engine.position - start) * zoom}px`);
    // Places the line at once, as the subscription alone would leave it at the left edge until the
    // engine next reports.
    move();
    // What subscribe returns becomes the cleanup, so a changed start or zoom replaces the old
    // listener and doesn't add to it.
    return engine.subscribe(move);
  }, [engine, start, zoom]);
  return <Playhead ref={line} />;
}
