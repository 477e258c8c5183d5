// A cue list as a row of clips. Times are milliseconds from the start of its first cue.
import { clamp } from '../clamp.ts';
import { refuseUnless } from '../refusal.ts';
import type { LightingCue, LightingCueList, MediaTimelineMarker } from './collections.ts';
import { maxCueDurationMs } from './durations.ts';
import { easeFade, fadeProgress } from './fade.ts';
import { crossfadeLooks, trackedCueLook } from './looks.ts';
import type { LightingPlaybackState, TimelineClock } from './protocol.ts';
import type { LightingShow } from './show.ts';
import { checkedShow } from './validate-show.ts';
import { isIntegerInRange, isNumberInRange } from './values.ts';

export type CueTimelineEntry = {
  readonly cue: LightingCue;
  readonly index: number;
  readonly start: number;
  readonly end: number;
  readonly duration: number;
};

export const cueLabel = (list: LightingCueList, cue: LightingCue): string =>
  `${list.name} / ${cue.number}: ${cue.name}`;

/** A cue that waits for GO is drawn ten seconds long. */
export function cueDurationMs({ delayMs, fadeMs, followMs }: LightingCue): number {
  return delayMs + fadeMs + (followMs ?? Math.max(100, 10_000 - delayMs - fadeMs));
}

/** The delay stays as far as there is room, then the fade; the follow takes the rest. */
export function setCueDuration(cue: LightingCue, totalMs: number, wantedFadeMs = cue.fadeMs): LightingCue {
  refuseUnless(
    isIntegerInRange(totalMs, 1, maxCueDurationMs) && isIntegerInRange(wantedFadeMs, 0, 60_000),
    'Choose a duration from 1 millisecond to 24 hours and a fade from 0–60 seconds',
  );
  const delayMs = Math.min(cue.delayMs, totalMs - 1);
  const fadeMs = Math.min(wantedFadeMs, totalMs - delayMs - 1);
  return { ...cue, delayMs, fadeMs, followMs: totalMs - delayMs - fadeMs };
}

/** The list runs by itself afterwards, and its time line looks as before. */
export function fillFollowTimes(list: LightingCueList): LightingCueList {
  const cues = list.cues.map((cue) => (cue.followMs === null ? setCueDuration(cue, cueDurationMs(cue)) : cue));
  return { ...list, cues };
}

/** From end to end: a song's timeline, and no list that waits for GO somewhere. */
export const runsByItself = ({ cues }: Pick<LightingCueList, 'cues'>): boolean =>
  cues.length > 0 && cues.every(({ followMs }) => followMs !== null);

export function layoutCueTimeline(list: LightingCueList): CueTimelineEntry[] {
  let end = 0;
  return list.cues.map((cue, index) => {
    const [start, duration] = [end, cueDurationMs(cue)];
    end += duration;
    return { cue, index, start, end, duration };
  });
}

export function timelinePositionMs(
  list: LightingCueList,
  playback: Pick<LightingPlaybackState, 'cueIndex' | 'followRemaining'>,
): number {
  const entry = layoutCueTimeline(list)[playback.cueIndex];
  return entry ? clamp(entry.end - (playback.followRemaining ?? 0), entry.start, entry.end) : 0;
}

/** Where a list that runs by itself stands at this position. Behind its end, that is the end. */
export function timelineEntryAt(list: LightingCueList | undefined, positionMs: number) {
  const layout = list ? layoutCueTimeline(list) : [];
  const entry = layout.find(({ end }) => end > positionMs) ?? layout.at(-1);
  refuseUnless(
    entry !== undefined && isNumberInRange(positionMs, 0, Number.MAX_VALUE),
    'Choose a nonempty timeline and valid position',
  );
  return { ...entry, offset: Math.min(positionMs - entry.start, entry.duration) };
}

/** What an engine needs to go on as if the list had run to this position. */
export function seekTimelinePlayback(
  original: LightingShow,
  listId: string,
  positionMs: number,
  paused: boolean,
): { readonly show: LightingShow; readonly playback: LightingPlaybackState } {
  const found = original.cueLists.find(({ id }) => id === listId);
  refuseUnless(found !== undefined, 'Choose a nonempty timeline and valid position');
  const list = fillFollowTimes(found);
  const { cue, index, duration, offset } = timelineEntryAt(list, positionMs);
  const show = checkedShow({ ...original, cueLists: original.cueLists.map((one) => (one === found ? list : one)) });
  const target = trackedCueLook(show, list, index);
  const progress = easeFade(cue.fadeCurve, fadeProgress(offset - cue.delayMs, cue.fadeMs));
  const playback: LightingPlaybackState = {
    baseLook: crossfadeLooks(show, trackedCueLook(show, list, index - 1), target, progress),
    target,
    delayRemaining: Math.max(0, cue.delayMs - offset),
    fadeRemaining: clamp(cue.delayMs + cue.fadeMs - offset, 0, cue.fadeMs),
    fadeCurve: cue.fadeCurve ?? 'linear',
    followRemaining: duration - offset,
    paused,
    activeScene: cueLabel(list, cue),
    listId,
    cueIndex: index,
    sceneId: '',
    places: [[listId, index]],
    effectPhases: [],
    speed: 1,
    tempo: null,
  };
  return { show, playback };
}

/** Where the clock stands at a wall-clock time, between two reports. */
export function interpolateTimelineClock(clock: TimelineClock, now: number): number {
  const elapsed = Math.max(0, clock.elapsedMs + (clock.paused ? 0 : Math.max(0, now - clock.sentAt)));
  return clock.loop ? elapsed % clock.durationMs : Math.min(clock.durationMs, elapsed);
}

/** An edit that changes the list's length voids the clock, until the engine reports the new one. */
export function isTimelineClockValid(
  clock: TimelineClock | undefined,
  list: LightingCueList,
  totalMs: number,
): clock is TimelineClock {
  return (
    typeof clock?.generation === 'string' &&
    clock.listId === list.id &&
    clock.durationMs === totalMs &&
    totalMs > 0 &&
    isIntegerInRange(clock.sequence, 0, Number.MAX_SAFE_INTEGER) &&
    Number.isFinite(clock.sentAt) &&
    isNumberInRange(clock.elapsedMs, 0, Number.MAX_VALUE) &&
    typeof clock.paused === 'boolean' &&
    clock.loop === (list.loop ?? false)
  );
}

export function timelineMarkerAt(
  markers: readonly MediaTimelineMarker[],
  seconds: number,
): MediaTimelineMarker | undefined {
  if (!Number.isFinite(seconds)) return undefined;
  return markers
    .filter(({ time }) => time <= seconds)
    .sort((a, b) => a.time - b.time || (a.id > b.id ? 1 : -1))
    .at(-1);
}
