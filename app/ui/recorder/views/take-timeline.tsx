import { type CSSProperties, type RefObject, useLayoutEffect, useRef } from 'react';
import { MOST_TAKE_TRACKS } from '../../../shared/take-manifest.ts';
import { Playhead, TimeMark } from '../../kit/index.ts';
import type { TimeRange } from '../../song/model/time.ts';
import { chosenPass } from '../model/loop-passes.ts';
import { armedTracks, passKey, type RecorderChannel } from '../model/recorder-form.ts';
import { rulerLabel, type TimelineScale, timelineScale } from '../model/timeline.ts';
import { LoopRangeRuler } from './loop-range-ruler.tsx';
import { type LanePass, PASS_PITCH, PassLane } from './pass-lane.tsx';
import css from './take-timeline.module.css';
import { TrackHeading } from './track-heading.tsx';
import type { Session } from './use-session.ts';
import { useSight } from './use-sight.ts';
import { useTrackMenu } from './use-track-menu.ts';

/** Pixels. */
const HEADING = 260;
const LOWEST_ROW = 98;
const WIDEST_LABEL = 75;
/** The part of the lanes' width that the playhead passes before they follow it. */
const FOLLOW_AT = 0.85;

type Props = {
  readonly session: Session;
  readonly channels: readonly RecorderChannel[];
  readonly scroller: RefObject<HTMLElement | null>;
};

/** The channels, then what the take has besides; each with the passes that it shows, and its place. */
function layRows({ recorder: { timeline }, passes, form }: Session, channels: readonly RecorderChannel[]) {
  const recorded = new Map(timeline?.tracks.map((track) => [track.id, track]));
  const strangers = [...recorded.values()]
    .filter((track) => !channels.some(({ id }) => id === track.id))
    .map(({ id, name, channels: width }): RecorderChannel => ({ id, name, mode: width === 1 ? 'mono' : 'stereo' }));
  const whole = timeline?.frames ? [{ index: 0, start: 0, frames: timeline.frames }] : [];
  const all: readonly LanePass[] = passes.length > 0 ? passes : whole;
  const removed = new Set(form.removed);
  let height = 0;
  const rows = [...channels, ...strangers].map((channel, index) => {
    const track = recorded.get(channel.id);
    const kept = () => (removed.size > 0 ? all.filter((pass) => !removed.has(passKey(channel.id, pass.index))) : all);
    const shown = track ? kept() : [];
    const top = height;
    height += Math.max(LOWEST_ROW, shown.length * PASS_PITCH + 4);
    return { channel, index, track, shown, top, bottom: height };
  });
  return { rows, height, all };
}

export function TakeTimeline({ session, channels, scroller }: Props) {
  const { recorder, playback, form, recording, busy, shownTime, takeLength } = session;
  const { across, down } = useSight(scroller);
  const openTrackMenu = useTrackMenu();
  const scale = timelineScale(Math.max(shownTime, takeLength, (form.loopEnd * 60) / form.tempo), form.zoom);
  const { width, pixelsPerSecond, step } = scale;
  const playhead = shownTime * pixelsPerSecond;
  useScrolling(scroller, pixelsPerSecond, form.follow && (recording || playback.state === 'playing'), playhead);

  const armed = new Set(armedTracks(form, channels));
  const { rows, height, all } = layRows(session, channels);
  const sizes = { width: HEADING + width, '--head': `${HEADING}px`, '--step': `${step * pixelsPerSecond}px` };
  return (
    <section
      ref={scroller}
      aria-label="Recording arrangement timeline"
      className={css.timeline}
      onContextMenu={openTrackMenu}
    >
      <div className={css.content} style={sizes as CSSProperties}>
        <div className={css.ruler}>
          <div className={css.corner}>
            <span>TRACK / RECORD ARM </span>
            <span>LEVEL</span>
          </div>
          <TakeRuler session={session} scale={scale} seen={across} playhead={playhead} />
        </div>
        <div className={css.rows} style={{ height }}>
          {rows
            .filter(({ top, bottom }) => bottom > down.start && top < down.end)
            .map(({ channel, index, track, shown, top, bottom }) => {
              const { id, name } = channel;
              const isChannel = index < channels.length;
              const edit = recording ? undefined : playback.edits[id];
              return (
                // biome-ignore lint/a11y/noStaticElementInteractions: the mixer's menu of this track
                <div
                  key={id}
                  className={css.row}
                  style={{ top, height: bottom - top }}
                  data-recorder-row
                  data-armed={armed.has(id) || undefined}
                  data-capturing={(recording && track !== undefined) || undefined}
                  onContextMenu={(click) => openTrackMenu(click, id)}
                >
                  <TrackHeading
                    {...channel}
                    number={index + 1}
                    isChannel={isChannel}
                    armed={armed.has(id)}
                    locked={recording || busy || !isChannel || (!armed.has(id) && armed.size >= MOST_TAKE_TRACKS)}
                  />
                  {track && recorder.timeline && all.length > 0 ? (
                    <PassLane
                      session={session}
                      track={track}
                      name={name}
                      passes={shown}
                      chosen={chosenPass(all, edit)?.index}
                      muted={edit?.muted ?? false}
                      pixelsPerFrame={pixelsPerSecond / recorder.timeline.sampleRate}
                      sight={{ across, down: { start: down.start - top, end: down.end - top } }}
                    />
                  ) : (
                    <div className={css.lane}>
                      <span className={css.idle}>{armed.has(id) ? 'Armed · ready for next take' : 'Not armed'}</span>
                    </div>
                  )}
                </div>
              );
            })}
          <Playhead recording={recording} style={{ translate: HEADING + playhead }} />
        </div>
      </div>
    </section>
  );
}

/** A zoom keeps the time at the left edge; the lanes follow a playhead that leaves them. */
function useScrolling(scroller: Props['scroller'], pixelsPerSecond: number, follows: boolean, playhead: number): void {
  const edge = useRef(0);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    element.scrollLeft = edge.current * pixelsPerSecond;
    const note = () => {
      edge.current = element.scrollLeft / pixelsPerSecond;
    };
    element.addEventListener('scroll', note);
    return () => element.removeEventListener('scroll', note);
  }, [scroller, pixelsPerSecond]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element || !follows) return;
    const wanted = playhead - FOLLOW_AT * (element.clientWidth - HEADING);
    if (wanted > element.scrollLeft || playhead < element.scrollLeft) element.scrollLeft = Math.max(0, wanted);
  }, [scroller, follows, playhead]);
}

type RulerProps = {
  readonly session: Session;
  readonly scale: TimelineScale;
  readonly seen: TimeRange;
  readonly playhead: number;
};

function TakeRuler({ session, scale: { width, pixelsPerSecond, step }, seen, playhead }: RulerProps) {
  const { panel, playback, form, recording, busy, loopCapture, takeLength, tempo } = session;
  const pitch = step * pixelsPerSecond;
  const first = Math.floor(seen.start / pitch);
  const count = Math.ceil(Math.min(seen.end, width) / pitch) - first;
  const { start, end } = session.selection;
  return (
    <div className={css.scale} title="Drag to select loop bars; click to seek">
      {Array.from({ length: Math.max(0, count) }, (_, at) => first + at).map((mark) => (
        <TimeMark key={mark} at={mark * pitch}>
          {mark % Math.ceil(WIDEST_LABEL / pitch) === 0 && rulerLabel(mark * step, tempo, loopCapture?.start ?? 0)}
        </TimeMark>
      ))}
      <LoopRangeRuler
        pixels={(pixelsPerSecond * 60) / tempo}
        start={start}
        end={end}
        selected={loopCapture !== undefined || form.loop}
        max={playback.take && !recording ? Math.max((takeLength * tempo) / 60, end - start) : undefined}
        disabled={recording || busy || playback.state !== 'stopped'}
        onRange={(from, to) => panel.selectLoop(from, to)}
        onSeek={(beat) => playback.seek((beat * 60) / tempo)}
      />
      <Playhead recording={recording} style={{ translate: playhead }} />
    </div>
  );
}
