import { expect, test } from 'vitest';
import {
  cueDurationMs,
  interpolateTimelineClock,
  isTimelineClockValid,
  seekTimelinePlayback,
  setCueDuration,
  timelineMarkerAt,
} from './cue-timeline.ts';
import { formatDurationMs } from './durations.ts';
import { easeFade, fadeCurves } from './fade.ts';
import { cue, scene, showWith } from './testing/shows.ts';
import { previewTimecodeMapping, timecodeToSeconds } from './timecode.ts';

const list = { id: 'l', name: 'L', tracking: false, cues: [cue(1, 'a'), cue(2, 'a', { delayMs: 1000, fadeMs: 4000 })] };

test('the curves, a quarter of the way', () => {
  expect(fadeCurves.map((curve) => easeFade(curve, 0.25))).toEqual([0.25, 0.0625, 0.4375, 0.125]);
  expect(easeFade('ease-in-out', 0.75)).toBe(0.875);
});

test('a shortened cue gives up its follow first, then its fade, then its delay', () => {
  const long = cue(1, 'a', { delayMs: 6000, fadeMs: 5000 });
  expect(cueDurationMs(long)).toBe(11_100);
  expect(setCueDuration(long, 8000)).toMatchObject({ delayMs: 6000, fadeMs: 1999, followMs: 1 });
  expect(setCueDuration(long, 4000)).toMatchObject({ delayMs: 3999, fadeMs: 0, followMs: 1 });
  expect(() => setCueDuration(long, 1.5)).toThrow('Choose a duration');
});

test.each([
  [10_000, { cueIndex: 1, delayRemaining: 1000, fadeRemaining: 4000, followRemaining: 10_000 }],
  [12_000, { cueIndex: 1, delayRemaining: 0, fadeRemaining: 3000, followRemaining: 8000 }],
  [25_000, { cueIndex: 1, fadeRemaining: 0, followRemaining: 0 }],
])('a seek to %i ms', (position, playback) => {
  const show = showWith({ scenes: [scene('a', {})], cueLists: [list] });
  expect(seekTimelinePlayback(show, 'l', position, false).playback).toMatchObject(playback);
  expect(() => seekTimelinePlayback(show, 'l', -position, false)).toThrow('valid position');
});

test('a clock moves on between reports, and is void after an edit', () => {
  const clock = {
    generation: 'e:1',
    sequence: 1,
    sentAt: 0,
    elapsedMs: 5000,
    durationMs: 20_000,
    listId: 'l',
    loop: false,
    paused: false,
  };
  const variants = [clock, { ...clock, loop: true }, { ...clock, paused: true }];
  expect(variants.map((one) => interpolateTimelineClock(one, 17_000))).toEqual([20_000, 2000, 5000]);
  expect(variants.map((one) => isTimelineClockValid(one, list, 20_000))).toEqual([true, false, true]);
  expect(isTimelineClockValid(clock, list, 20_001)).toBe(false);
});

test('the marker of a time is the latest that has begun', () => {
  const markers = Object.entries({ b: 10, start: 0, a: 10 }).map(([id, time]) => ({
    id,
    time,
    sceneId: 'a',
    name: id,
  }));
  expect([-0.001, 9.999, 10].map((time) => timelineMarkerAt(markers, time)?.id)).toEqual([undefined, 'start', 'b']);
});

test('durations in words', () => {
  expect([999, 1500, 60_000, 3_723_004].map(formatDurationMs)).toEqual(['999 ms', '1.5 s', '60 s', '1:02:03.004']);
});

test('timecode is counted with its dropped frames, and mapped only while it is there', () => {
  expect(timecodeToSeconds(1, 0, 0, 0, 2)).toBeCloseTo(3599.9964, 4);
  expect(previewTimecodeMapping(true, 10, 'locked', 5, 12)).toMatchObject({
    state: 'ready',
    target: 15,
    delta: 3,
    jump: true,
  });
  expect(previewTimecodeMapping(true, 10, 'lost', 5, 12).target).toBeUndefined();
  expect(previewTimecodeMapping(true, 10, 'locked', -11, 0).reason).toContain('outside');
});
