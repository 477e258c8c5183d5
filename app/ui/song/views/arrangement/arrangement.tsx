/*
 * Draws the song as a scrolling area with a row for each channel that is not a group, a ruler of
 * bars on top and a playhead over both. Song, view and mixer state become rows with a `top` and
 * `height`; `useSight` tells which part is visible, and rows and ruler marks outside it are left
 * out. Beats turn into pixels by multiplying with `zoom`, and the track headers take `HEADER`
 * pixels to the left of beat 0. The playhead and the scrolling to a chosen row work on the
 * elements directly, in effects.
 */
import { type CSSProperties, type RefObject, type UIEvent, useContext, useEffect, useMemo, useRef } from 'react';
import { clamp } from '../../../../shared/clamp.ts';
import { remembered, steady } from '../../../../shared/keep.ts';
import { Playhead, TimeMark } from '../../../kit/index.ts';
import { HoldingPage } from '../../../kit/own-document.ts';
import type { AudioChannel } from '../../../mixer/model/channel.ts';
import { type AudioRouting, channelRole } from '../../../mixer/model/routing.ts';
import { LoopRangeRuler } from '../../../recorder/views/loop-range-ruler.tsx';
import { type Sight, useSight } from '../../../recorder/views/use-sight.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { BEATS_A_BAR, LONGEST_SONG, wholeBars } from '../../model/arrangement.ts';
import { lengthenTo, setLoopRange } from '../../model/song-edits.ts';
import { type TrackRow, trackRows } from '../../model/track-rows.ts';
import { useLocked, useSong, useStudio, useView } from '../use-studio.ts';
import css from './arrangement.module.css';
import { useLiveLanes } from './live-takes.tsx';
import { SongTrackRow } from './song-track-row.tsx';

/** Pixels. A browser lays out nothing much wider. */
const WIDEST = 16_000_000;
/**
 * Pixels. The styles get this and `RULER` as variables, and the scroll sums below use the same
 * numbers, so both must come from here.
 */
const HEADER = 260;
const RULER = 40;

/**
 * A group gives an empty list, which `flatMap` drops, so it has no row. The result is a dependency
 * of the rows' memo: a new array with the same ids would have all rows worked out again.
 */
const channelIdsOf = remembered(
  steady((channels: readonly AudioChannel[], routing: AudioRouting) =>
    channels.flatMap(({ id }) => (channelRole(routing, id) === 'group' ? [] : id)),
  ),
);

/** The song over time, a row for each mixer channel. Only what is in sight is drawn. */
export function Arrangement() {
  const studio = useStudio();
  const area = useRef<HTMLElement>(null);
  const sight = useSight(area);
  const ids = useSelected(({ mixer }) => channelIdsOf(mixer.channels, mixer.routing));
  const [clips, tracks, length] = [useSong('clips'), useSong('tracks'), useSong('length')];
  const [zoom, selected, liveLanes] = [useView('zoom'), useView('track'), useLiveLanes()];
  // Armed tracks make room for the lanes of the running recording, so their rows grow with each
  // take; other tracks reserve none.
  const rows = useMemo(
    () => trackRows(ids, clips, (id) => (tracks[id]?.armed ? liveLanes : 0)),
    [ids, clips, tracks, liveLanes],
  );
  // Leaves at least 32 empty beats after the end: a length of 200 draws 232 beats, one of 40 draws
  // 128.
  const beats = Math.max(128, length + 32);
  const width = Math.min(WIDEST, beats * zoom);
  // The lowest row sets the height of the whole block. Rows are placed by their `top`, so the ones
  // left out would otherwise shorten the scrolling area.
  const last = rows.at(-1);
  // A song's tracks come after all the microphones.
  useShownRow(area, rows.find(({ id }) => id === selected) ?? rows.findLast((row) => row.clips.length > 0));

  // Scrolling near the right end lengthens the song. With a length of 200, 232 beats are drawn and
  // the song is asked to reach 328, up to `LONGEST_SONG`. Needing `scrollLeft > 0` keeps a merely
  // vertical scroll from growing a song that fits the window.
  const growAtEnd = ({ currentTarget: { scrollLeft, clientWidth } }: UIEvent) => {
    const isAtEnd = scrollLeft > 0 && scrollLeft + clientWidth > width - 100;
    if (isAtEnd && !studio.studioLocked) studio.engine.amend(lengthenTo(Math.min(LONGEST_SONG, beats + 96)));
  };
  const sizes = { '--header': `${HEADER}px`, '--ruler': `${RULER}px`, '--beat': `${zoom}px` } as CSSProperties;
  return (
    <section
      ref={area}
      className={css.area}
      style={sizes}
      aria-label="Song arrangement"
      data-part="arrangement"
      onScroll={growAtEnd}
    >
      <div className={css.content} style={{ width: HEADER + width }}>
        <Ruler beats={beats} sight={sight} />
        <div className={css.rows} style={{ height: last ? last.top + last.height : 0 }}>
          {rows
            .filter(({ top, height }) => top < sight.down.end && top + height > sight.down.start)
            .map((row) => (
              <SongTrackRow key={row.id} row={row} from={sight.across.start / zoom} to={sight.across.end / zoom} />
            ))}
          <div className={css.afterEnd} style={{ left: HEADER + length * zoom }} />
          <SongPlayhead area={area} />
        </div>
        <p className={css.dropHint}>Drop an audio file here to create its mixer track automatically.</p>
      </div>
    </section>
  );
}

/** Scrolls to it when it is another one, and no further than it must. Moving to another window loses the place. */
function useShownRow(area: RefObject<HTMLElement | null>, row: TrackRow | undefined): void {
  // The page is remembered with the row, because the same row must be scrolled to again when the
  // arrangement is moved to another window.
  const page = useContext(HoldingPage);
  const shown = useRef<{ readonly id: string; readonly page: typeof page }>(undefined);
  // Without a dependency list this runs after every render. That is what lets it try again when
  // the area could not scroll yet; the test on `shown` makes the other runs cheap and leaves the
  // user's own scrolling alone.
  useEffect(() => {
    const element = area.current;
    if (!element || !row || (shown.current?.id === row.id && shown.current.page === page)) return;
    // A new window has its styles a moment later.
    if (element.scrollHeight <= element.clientHeight) return;
    // Noted only after the area proved scrollable. Noted earlier, the row would count as shown
    // without having been scrolled to.
    shown.current = { id: row.id, page };
    // The ruler covers the top of the area, so rows have this much less to show in.
    const room = element.clientHeight - RULER;
    // With a room of 460, a row at 600 that is 80 high allows 220 to 600: from 0 it scrolls to
    // 220, from 300 it stays. A row taller than the room makes both bounds its `top`, so its
    // beginning is shown.
    element.scrollTop = clamp(element.scrollTop, row.top + Math.min(row.height, room) - room, row.top);
  });
}

function Ruler({ beats, sight }: { readonly beats: number; readonly sight: Sight }) {
  const studio = useStudio();
  const [zoom, locked] = [useView('zoom'), useLocked()];
  const [loop, start, end] = [useSong('loop'), useSong('loopStart'), useSong('loopEnd')];
  // Marks stand a bar apart in ordinary songs and further apart in very long ones, which bounds
  // their number.
  const step = Math.max(BEATS_A_BAR, wholeBars(beats / 2000));
  // Counted in steps, not beats. Rounding down includes the mark just left of what is in sight,
  // whose label may reach into it.
  const first = Math.max(0, Math.floor(sight.across.start / zoom / step));
  // With a step of 4 and beats 10 to 30 in sight, `first` is 2 and `count` is 8 - 2 = 6: marks at
  // 8, 12 and so on to 28. A negative count gives an empty array.
  const count = Math.ceil(Math.min(beats, sight.across.end / zoom) / step) - first;
  return (
    <div className={css.ruler}>
      <span className={css.corner}>
        TRACK / INPUT<small>Drag ruler to loop selected bars</small>
      </span>
      <div className={css.bars}>
        {Array.from({ length: count }, (_, index) => (first + index) * step).map((beat) => (
          <TimeMark key={beat} at={beat * zoom}>
            {beat / BEATS_A_BAR + 1}
          </TimeMark>
        ))}
        <LoopRangeRuler
          {...{ start, end, pixels: zoom, selected: loop, disabled: locked }}
          onRange={(from, to) => studio.edit(setLoopRange(from, to))}
          onSeek={(beat) => studio.seek(beat)}
        />
        <SongPlayhead />
      </div>
    </div>
  );
}

/** Moved past React: a tick draws nothing anew. The one that is given the area keeps itself in sight. */
function SongPlayhead({ area }: { readonly area?: RefObject<HTMLElement | null> }) {
  const studio = useStudio();
  const line = useRef<HTMLDivElement>(null);
  // Position, zoom and follow are read afresh from the studio in each call, so the effect needn't
  // run again when they change.
  useEffect(() => {
    const move = () => {
      const { engine, view } = studio;
      const x = engine.position * view.get().zoom;
      // The ruler's playhead has no area, so just one of the two scrolls.
      const element = engine.state === 'playing' && view.get().follow ? area?.current : undefined;
      if (element) {
        const seen = element.clientWidth - HEADER;
        // With 1000 pixels seen, it scrolls once the line is past 850 and puts it back at 250. The
        // second test catches jumps backwards, such as to a loop's start.
        if (x > element.scrollLeft + 0.85 * seen || x < element.scrollLeft) element.scrollLeft = x - 0.25 * seen;
      }
      if (line.current) line.current.style.translate = `${x}px`;
    };
    // Places the line at once; otherwise it would stand at 0 until the studio's next notice.
    move();
    return studio.subscribe(move);
  }, [studio, area]);
  return <Playhead ref={line} style={{ left: area ? HEADER : 0 }} />;
}
