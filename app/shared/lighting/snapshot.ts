import {
  isAnyList,
  isAnyRecord,
  isFlag,
  isListOf,
  isNullOr,
  isOptional,
  isRecordOf,
  isText,
  isWithin,
} from '../check.ts';
import { sameContent } from '../keep.ts';
import { asRecord } from '../record.ts';
import { refuseUnless } from '../refusal.ts';
import { renewed } from '../renewal.ts';
import { restoreConsoleWorkspace } from './console-workspace.ts';
import { maxCueDurationMs } from './durations.ts';
import { isFadeCurve } from './fade.ts';
import { mergeLooks } from './looks.ts';
import { readLightingShow } from './parse-show.ts';
import type { LightingPlaybackState, LightingSnapshotData } from './protocol.ts';
import type { LightingShow } from './show.ts';
import { fittedLook, isLookOf } from './validate-show.ts';
import { isIntegerInRange, isList, isNumberInRange } from './values.ts';

export const isSpeed = (value: unknown): value is number => isNumberInRange(value, 0, 4);

export const isTempo = (value: unknown): value is number | null => value === null || isNumberInRange(value, 30, 240);

/** A cue's longest delay, fade and follow together. */
const LONGEST_FOLLOW_MS = 60_000 + 60_000 + maxCueDurationMs;

/** Its looks have a sentence of their own. */
export const isPlayback = isRecordOf<LightingPlaybackState>(
  {
    baseLook: isAnyRecord,
    target: isAnyRecord,
    delayRemaining: isWithin(0, maxCueDurationMs),
    fadeRemaining: isWithin(0, maxCueDurationMs),
    fadeCurve: isFadeCurve,
    followRemaining: isNullOr(isWithin(0, LONGEST_FOLLOW_MS)),
    paused: isFlag,
    activeScene: isText,
    listId: isText,
    cueIndex: (index): index is number => Number.isInteger(index),
    sceneId: isText,
    places: isAnyList,
    trails: isOptional(isAnyList),
    effectPhases: isAnyList,
    speed: isSpeed,
    tempo: isTempo,
  },
  { sceneId: '', places: [] },
);

const isTrail = (pair: unknown): pair is readonly [string, readonly string[]] =>
  isList(pair) && isText(pair[0]) && isListOf(isText)(pair[1]);

function checkedPlayback(value: unknown, show: LightingShow): LightingPlaybackState {
  const playback = renewed(isPlayback, value);
  const isPhase = (pair: unknown): pair is readonly [string, number] =>
    isList(pair) && show.effects.some(({ id }) => id === pair[0]) && isNumberInRange(pair[1], 0, Number.MAX_VALUE);
  /** A list's place lights nothing: one that the show has no more is left out. */
  const isPlace = (pair: unknown): pair is readonly [string, number] =>
    isList(pair) &&
    show.cueLists.some(({ id, cues }) => id === pair[0] && isIntegerInRange(pair[1], 0, cues.length - 1));
  refuseUnless(
    isPlayback(playback) &&
      playback.effectPhases.every(isPhase) &&
      (playback.listId === '' ||
        show.cueLists.find(({ id }) => id === playback.listId)?.cues[playback.cueIndex] !== undefined),
    'Lighting playback snapshot is invalid',
  );
  const { baseLook, target, delayRemaining, fadeRemaining, fadeCurve, followRemaining } = playback;
  const { paused, activeScene, listId, cueIndex, sceneId, places, trails, effectPhases, speed, tempo } = playback;
  refuseUnless(isLookOf(show, baseLook) && isLookOf(show, target), 'Invalid lighting snapshot look');
  return {
    ...{ baseLook: mergeLooks(baseLook), target: mergeLooks(target) },
    ...{ delayRemaining, fadeRemaining, fadeCurve, followRemaining, paused, activeScene, listId, cueIndex, sceneId },
    places: places.filter(isPlace).map(([id, index]) => [id, index] as const),
    ...(trails && { trails: trails.filter(isTrail).map(([id, cueIds]) => [id, cueIds] as const) }),
    ...{ effectPhases: effectPhases.map(([id, phase]) => [id, phase] as const), speed, tempo },
  };
}

/** What is left of a playback in another state of its show. The cue on stage is found by its id, as in an engine. */
export function fittedPlayback(show: LightingShow, playback: LightingPlaybackState): LightingPlaybackState {
  const { baseLook, target, effectPhases, listId, trails } = playback;
  const { cues = [] } = show.cueLists.find(({ id }) => id === listId) ?? {};
  const [, trail] = trails?.find(([id]) => id === listId) ?? [];
  const cueIndex = trail ? cues.findIndex(({ id }) => id === trail.at(-1)) : playback.cueIndex;
  return {
    ...playback,
    baseLook: fittedLook(show, baseLook),
    target: fittedLook(show, target),
    effectPhases: effectPhases.filter(([id]) => show.effects.some((effect) => effect.id === id)),
    ...(cues[cueIndex] ? { cueIndex } : { listId: '', cueIndex: -1, followRemaining: null }),
  };
}

/** A form's field may fall back to its default. What lights the stage must come back as it was, or not at all. */
export function validateLightingSnapshot(data: unknown): LightingSnapshotData {
  const given = asRecord(data);
  refuseUnless(Boolean(given.show && given.workspace), 'Lighting snapshot is incomplete');
  const show = readLightingShow(given.show);
  const workspace = restoreConsoleWorkspace(given.workspace, show);
  refuseUnless(
    (['master', 'blackout', 'programmer', 'groupLevels'] as const).every((name) =>
      sameContent(workspace[name], asRecord(given.workspace)[name]),
    ),
    'Invalid lighting workspace values',
  );
  return { show, workspace, ...(given.playback !== undefined && { playback: checkedPlayback(given.playback, show) }) };
}
