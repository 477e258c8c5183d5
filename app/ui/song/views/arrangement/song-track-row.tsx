/*
 * Draws one channel's row: its header, and a lane with the clips that overlap the beats in sight,
 * followed by live takes when the track is armed. The lane turns mouse positions into beats on the
 * grid, for a double click that adds a MIDI clip and for a drop that moves or copies one. A
 * dragged clip arrives as an id and is looked up in the song before the edit.
 */
import { type DragEvent, type MouseEvent, memo } from 'react';
import { channelOf } from '../../../mixer/model/mixer-state.ts';
import { useTrackMenu } from '../../../recorder/views/use-track-menu.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { endOf, snapToGrid } from '../../model/arrangement.ts';
import { dropClip } from '../../model/song-edits.ts';
import type { TrackRow } from '../../model/track-rows.ts';
import { useOfStudio, useStudio } from '../use-studio.ts';
import css from './arrangement.module.css';
import { CLIP_DRAG, ClipBox, COPY_DRAG } from './clip-box.tsx';
import { LiveTakes } from './live-takes.tsx';
import { TrackHeader } from './track-header.tsx';

type SongTrackRowProps = {
  readonly row: TrackRow;
  /** The beats that are worth drawing. */
  readonly from: number;
  /**
   * A clip is drawn if it overlaps the range at all; one that just touches either end is not.
   */
  readonly to: number;
};

export const SongTrackRow = memo(function SongTrackRow({ row, from, to }: SongTrackRowProps) {
  const { id, top, height, clips, takeLanes } = row;
  const studio = useStudio();
  const openTrackMenu = useTrackMenu();
  const color = useSelected(({ mixer }) => channelOf(mixer, id)?.color);
  // Undefined while the song has no entry for this channel. The lane then takes no double clicks,
  // but it still takes drops.
  const track = useOfStudio(({ engine }) => engine.song.tracks[id]);
  const isSelected = useOfStudio(({ view }) => view.get().track === id);

  // `currentTarget` must be the lane, whose left edge is beat 0: 100 pixels from it at a zoom of
  // 40 are beat 2.5, which is then snapped. Measured from the row, the header's width would count
  // too. Zoom and grid are read at the event, so the row needn't draw anew for them.
  const beatAt = ({ clientX, currentTarget }: MouseEvent) => {
    const { zoom, grid } = studio.view.get();
    return snapToGrid((clientX - currentTarget.getBoundingClientRect().left) / zoom, grid);
  };
  const addClip = (click: MouseEvent) => {
    // Double clicks on a clip bubble up to the lane; comparing the targets leaves those out.
    if (click.target !== click.currentTarget || !track || track.kind === 'audio' || studio.studioLocked) return;
    studio.addMidiClip(id, 'MIDI clip', beatAt(click));
  };
  // Judged by type, since the id can't be read before the drop. Where this is false the drag is
  // not accepted, and a dropped file goes on to handlers further out.
  const takes = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(CLIP_DRAG) && !studio.studioLocked;
  const takeClip = (drop: DragEvent) => {
    if (!takes(drop)) return;
    drop.preventDefault();
    // Keeps outer drop handlers from treating the clip as something of theirs.
    drop.stopPropagation();
    // The clip as it is now, not as the drag began; if it has been deleted meanwhile, nothing is
    // changed.
    const clip = studio.engine.song.clips.find((one) => one.id === drop.dataTransfer.getData(CLIP_DRAG));
    if (!clip) return;
    // Alt counts when held at either end of the drag.
    const asCopy = drop.altKey || drop.dataTransfer.types.includes(COPY_DRAG);
    studio.edit(dropClip(clip, id, beatAt(drop), asCopy));
    // A moved clip stays chosen along with its new track. A copy leaves the selection as it was.
    if (!asCopy) studio.view.change({ track: id, clip: clip.id });
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu's entries are on the channel's strip too
    <div
      className={css.row}
      style={{ top, height, ...{ '--tint': color } }}
      data-selected={isSelected || undefined}
      onContextMenu={(click) => openTrackMenu(click, id)}
    >
      <TrackHeader id={id} track={track} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the track editor adds and moves clips by keys */}
      <div
        className={css.lane}
        onDoubleClick={addClip}
        onDragOver={(drag) => takes(drag) && drag.preventDefault()}
        onDrop={takeClip}
      >
        {clips
          .filter(({ clip }) => clip.start < to && endOf(clip) > from)
          .map(({ clip, lane }) => (
            <ClipBox key={clip.id} clip={clip} lane={lane} />
          ))}
        {track?.armed && <LiveTakes firstLane={takeLanes + 1} />}
      </div>
    </div>
  );
});
