/*
 * Edits the fields of one clip and duplicates, splits or deletes it. Field changes go through a
 * single patch helper into studio.edit, so the toolbar holds no copy of the clip and shows
 * whatever the song holds afterwards. The grid of the view sets the step of the beat fields and
 * the shortest length that can be entered.
 */
import { Button, CheckBox, NameField, NumberField, Row } from '../../../kit/index.ts';
import { canSplitAt, LONGEST_NAME, type SongClip } from '../../model/arrangement.ts';
import { addCopyInLane, patchClip, splitClip } from '../../model/song-edits.ts';
import { askToDeleteClip } from '../song-shortcuts.ts';
import css from '../song-studio.module.css';
import { useLocked, useOfStudio, useStudio, useView } from '../use-studio.ts';

/** What is played or recorded lies anywhere; a field shows enough of it. */
export const shown = (value: number): number => Number(value.toFixed(3));

/** The song's own rules refuse a start below 0, and a length that would cut a note. */
export function ClipToolbar({ clip }: { readonly clip: SongClip }) {
  const studio = useStudio();
  const [disabled, grid] = [useLocked(), useView('grid')];
  // Splitting needs an unlocked studio and a cursor where this clip can be split, so the button
  // follows the engine's position. The click reads the position afresh, and the cut falls where
  // the cursor is then.
  const canSplit = useOfStudio(({ studioLocked, engine }) => !studioLocked && canSplitAt(clip, engine.position));
  // Sends only the fields that changed and names the clip by id, so an edit of the name can't
  // write back an older start or length.
  const patch = (fields: Partial<SongClip>) => studio.edit(patchClip(clip.id, fields));
  // Shared by the number fields and spread first, so that what a field states after it wins: the
  // length raises min to one grid step, and the audio offset takes steps of 0.01 instead of the
  // grid. The length is checked again in its onValue, so one below the grid never reaches the
  // song.
  const field = { loose: true, disabled, min: 0, step: grid };
  return (
    <div className={css.bar}>
      <NameField
        label="Clip name"
        data-clip-name
        {...{ value: clip.name, maxLength: LONGEST_NAME, disabled }}
        onValue={(name) => patch({ name })}
      />
      <NumberField
        {...field}
        label="Start beat"
        aria-label="Clip start beat"
        value={shown(clip.start)}
        onValue={(start) => patch({ start })}
      />
      <NumberField
        {...field}
        label="Length beats"
        aria-label="Clip length beats"
        min={grid}
        value={shown(clip.length)}
        onValue={(length) => length >= grid && patch({ length })}
      />
      {clip.asset && (
        <NumberField
          {...field}
          label="Audio offset (sec)"
          aria-label="Clip audio offset"
          step={0.01}
          value={shown(clip.offset)}
          onValue={(offset) => patch({ offset })}
        />
      )}
      <CheckBox
        label="Mute clip"
        checked={clip.muted}
        disabled={disabled}
        onChange={({ target }) => patch({ muted: target.checked })}
      />
      <Row>
        <Button disabled={disabled} onClick={() => studio.duplicate(addCopyInLane(clip))}>
          Duplicate clip
        </Button>
        <Button
          disabled={!canSplit}
          title="Split at cursor  S"
          onClick={() => studio.edit(splitClip(clip.id, studio.engine.position))}
        >
          Split at cursor
        </Button>
        <Button
          disabled={disabled}
          onClick={({ currentTarget }) => askToDeleteClip(studio, clip, currentTarget.ownerDocument)}
        >
          Delete clip…
        </Button>
      </Row>
    </div>
  );
}
