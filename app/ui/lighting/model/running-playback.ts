import { sameContent } from '../../../shared/keep.ts';
import { seekTimelinePlayback, timelinePositionMs } from '../../../shared/lighting/cue-timeline.ts';
import { crossfadeLooks } from '../../../shared/lighting/looks.ts';
import type { LightingPlaybackState } from '../../../shared/lighting/protocol.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';

/** Where a reported playback has got to since. Handed back as it was reported, a running fade would jump back. */
export function playbackAfter(show: LightingShow, playback: LightingPlaybackState, ms: number): LightingPlaybackState {
  if (playback.paused) return playback;
  const { baseLook, target, delayRemaining, fadeRemaining, followRemaining, effectPhases, speed, tempo } = playback;
  const faded = Math.min(fadeRemaining, Math.max(0, ms - delayRemaining));
  const bpmOf = (effectId: string) => tempo ?? show.effects.find(({ id }) => id === effectId)?.bpm ?? 0;
  return {
    ...playback,
    baseLook: faded > 0 ? crossfadeLooks(show, baseLook, target, faded / fadeRemaining) : baseLook,
    delayRemaining: Math.max(0, delayRemaining - ms),
    fadeRemaining: fadeRemaining - faded,
    followRemaining: followRemaining === null ? null : Math.max(0, followRemaining - ms),
    effectPhases: effectPhases.map(([id, phase]) => [id, phase + (ms * speed * bpmOf(id)) / 60_000]),
  };
}

/** The edited show with what goes on playing in it: a running list whose cues changed keeps its place in time. */
export function carryPlayback(
  before: LightingShow,
  show: LightingShow,
  playback: LightingPlaybackState | undefined,
): { readonly show: LightingShow; readonly playback?: LightingPlaybackState } {
  if (!playback?.listId) return { show, playback };
  const [oldList, list] = [before, show].map(({ cueLists }) => cueLists.find(({ id }) => id === playback.listId));
  if (!oldList || !list?.cues.length) return { show };
  // A new name must not give a list that waits for GO its follow times.
  if (sameContent({ ...oldList, name: list.name }, list)) return { show, playback };
  const { effectPhases, speed, tempo, paused } = playback;
  const sought = seekTimelinePlayback(show, list.id, timelinePositionMs(oldList, playback), paused);
  return { show: sought.show, playback: { ...sought.playback, effectPhases, speed, tempo } };
}
