/*
 * Draws a timeline as a ruler, a strip of clips and a playhead, and turns presses on them into
 * playback commands. The end of the last clip in the layout is the total, and all positions and
 * widths are measured against it. The playhead's position is a signal found by the list's id; the
 * line and the slider subscribe to it themselves, so its movement doesn't redraw the clips.
 */
import { type MouseEvent, type SyntheticEvent, useMemo } from 'react';
import { clamp } from '../../../../shared/clamp.ts';
import type { LightingCueList } from '../../../../shared/lighting/collections.ts';
import { type CueTimelineEntry, layoutCueTimeline } from '../../../../shared/lighting/cue-timeline.ts';
import { formatClockMs, formatDurationMs } from '../../../../shared/lighting/durations.ts';
import { Playhead, Slider, TimeMark } from '../../../kit/index.ts';
import type { Signal } from '../../../shell/signal.ts';
import type { Selection } from '../../../shell/views/manage-selection.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { allCueIds } from '../../model/playback/cue-edits.ts';
import { SceneColors } from '../playback/parts.tsx';
import { useControls } from '../playback/use-playback.ts';
import { useConsole, useDesk, useReport } from '../use-desk.ts';
import css from './timelines.module.css';

type TrackProps = { readonly list: LightingCueList };

/**
 * Nine marks bound eight equal parts: with a total of 80000 ms they stand 10000 ms apart.
 */
const eighths = Array.from({ length: 9 }, (_, index) => index / 8);

export function TimelineTrack(props: TrackProps & { readonly selection: Selection; readonly isActive: boolean }) {
  const { list, selection, isActive } = props;
  const desk = useConsole();
  const controls = useControls();
  const scenes = useDesk(({ show }) => show.scenes);
  const layout = useMemo(() => layoutCueTimeline(list), [list]);
  // Zero for an empty list, which is why the line and the slider below fall back to 1.
  const total = layout.at(-1)?.end ?? 0;
  const position = controls.playheads.of(list.id);
  // The report has a single cueIndex, so it is read for the active timeline alone. Otherwise each
  // timeline would mark its clip at that place as current.
  const onStage = useReport((report) => (isActive ? report?.cueIndex : undefined));

  const seekAtPointer = ({ clientX, currentTarget }: MouseEvent) => {
    // currentTarget is the ruler even when a mark inside it was hit, and its rectangle already
    // includes zoom and scrolling. On a ruler 800 px wide with a total of 60000 ms, a press 200 px
    // from the left gives 0.25 and seeks to 15000 ms.
    const { left, width } = currentTarget.getBoundingClientRect();
    controls.run('seek', list, Math.round(clamp((clientX - left) / width, 0, 1) * total));
  };
  // A plain press selects the clip and also sends it to playback. With Ctrl, Cmd or Shift only the
  // selection changes, so clips can be gathered without disturbing the stage.
  const pressClip = ({ cue, index }: CueTimelineEntry, { ctrlKey, metaKey, shiftKey }: MouseEvent) => {
    selection.choose(cue.id, allCueIds(desk.show), { ctrlKey, metaKey, shiftKey });
    if (!ctrlKey && !metaKey && !shiftKey) controls.run('clip', { listId: list.id, cue, index });
  };
  // A clip of 3000 ms in a total of 12000 ms takes 25% of the width. The label prefers the scene's
  // current name and falls back to the one stored in the cue when the scene no longer exists.
  return (
    <div className={css.scroller}>
      <div className={css.track}>
        <div className={css.lanes}>
          <button
            type="button"
            tabIndex={-1}
            className={css.ruler}
            aria-label={`${list.name} time ruler`}
            onClick={seekAtPointer}
          >
            {eighths.map((part) => (
              <TimeMark key={part} at={`${part * 100}%`} last={part === 1}>
                {formatClockMs(total * part)}
              </TimeMark>
            ))}
          </button>
          <div className={css.clips}>
            {layout.map((entry) => (
              <button
                key={entry.cue.id}
                type="button"
                className={css.clip}
                aria-label={`${list.name} scene ${entry.index + 1}: ${entry.cue.name}`}
                aria-current={entry.index === onStage}
                aria-pressed={selection.ids.includes(entry.cue.id)}
                style={{ width: `${(100 * entry.duration) / total}%` }}
                onClick={(click) => pressClip(entry, click)}
              >
                <b>{(scenes.find(({ id }) => id === entry.cue.sceneId) ?? entry.cue).name}</b>
                <small>{formatDurationMs(entry.duration)}</small>
                <SceneColors sceneId={entry.cue.sceneId} />
              </button>
            ))}
          </div>
          <PlayheadLine position={position} total={total} />
        </div>
        <PlayheadSlider list={list} total={total} />
      </div>
    </div>
  );
}

function PlayheadLine({ position, total }: { readonly position: Signal<number>; readonly total: number }) {
  // A position beyond the end is held at the end. A percentage in translate refers to the
  // element's own width, so the carriage must be as wide as the lanes: 15000 of 60000 ms then
  // moves it by a quarter of them.
  const share = Math.min(total, useSignal(position)) / (total || 1);
  return (
    <div className={css.carriage} style={{ translate: `${share * 100}%` }}>
      <Playhead />
    </div>
  );
}

/**
 * The keys that change a range input. Another key, such as Tab, must not begin a hold.
 */
const movingKeys = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'PageUp', 'PageDown'];

/** While it is held only the playhead moves; the lights follow when it is let go. */
function PlayheadSlider({ list, total }: TrackProps & { readonly total: number }) {
  const controls = useControls();
  const { playheads } = controls;
  const position = playheads.of(list.id);
  // The field is shared by all timelines and names the one whose playhead is held; calling this
  // without an id ends the hold.
  const hold = (listId?: string) => {
    playheads.dragged = listId;
  };
  const letGo = ({ currentTarget }: SyntheticEvent<HTMLInputElement>) => {
    // Key up and blur also arrive when nothing is held, and blur may follow a pointer up. The
    // first of them ends the hold, so one hold sends one seek.
    if (playheads.dragged !== list.id) return;
    hold(undefined);
    controls.run('seek', list, currentTarget.valueAsNumber);
  };
  // Only the main mouse button begins a hold. A change that arrives without one seeks at once,
  // since no release would follow to send it. A cancelled pointer ends the hold without a seek.
  return (
    <Slider
      aria-label={`${list.name} playhead`}
      max={total || 1}
      value={Math.min(total, useSignal(position))}
      disabled={total === 0}
      style={{ marginInline: -7 }}
      onPointerDown={({ button }) => button === 0 && hold(list.id)}
      onKeyDown={({ key }) => movingKeys.includes(key) && hold(list.id)}
      onChange={({ target }) =>
        playheads.dragged === list.id
          ? position.set(target.valueAsNumber)
          : controls.run('seek', list, target.valueAsNumber)
      }
      onPointerUp={letGo}
      onPointerCancel={() => hold(undefined)}
      onKeyUp={letGo}
      onBlur={letGo}
    />
  );
}
