import type { LightingCue, LightingCueList } from '../../../../shared/lighting/collections.ts';
import { cueDurationMs, runsByItself, setCueDuration } from '../../../../shared/lighting/cue-timeline.ts';
import { writtenFadeCurve } from '../../../../shared/lighting/fade.ts';
import type { LightingScene, LightingShow } from '../../../../shared/lighting/show.ts';
import { changeEntry, withoutEntry } from './entries.ts';

export const MOST_CUE_LISTS = 256;
export const MOST_CUES = 512;

const NEW_CLIP_MS = 10_000;

export const withCueList = (show: LightingShow, list: LightingCueList): LightingShow => ({
  ...show,
  cueLists: [...show.cueLists, list],
});

export const changeCueList = (show: LightingShow, id: string, change: Partial<LightingCueList>): LightingShow => ({
  ...show,
  cueLists: changeEntry(show.cueLists, id, change),
});

export const deleteCueList = (show: LightingShow, id: string): LightingShow => ({
  ...show,
  cueLists: withoutEntry(show.cueLists, id),
});

const highestNumber = (cues: readonly LightingCue[]): number =>
  Math.max(0, ...cues.map(({ number }) => Number(number)));

/** After 2.5 comes 4. */
export const nextWholeCueNumber = (cues: readonly LightingCue[]): string => String(Math.ceil(highestNumber(cues)) + 1);

/** It waits for GO, and fades as its scene does. */
export const cueOfScene = (scene: LightingScene, id: string, number: string): LightingCue => ({
  id,
  number,
  name: scene.name,
  sceneId: scene.id,
  fadeMs: scene.fadeMs,
  ...writtenFadeCurve(scene.fadeCurve),
  delayMs: 0,
  followMs: null,
  block: false,
});

/**
 * Ten seconds of the scene. After 2.5 comes 3.5; a cue's number has three decimals at most. Among cues that wait for GO
 * it waits, too.
 */
export function appendClip(cues: readonly LightingCue[], scene: LightingScene, id: string): LightingCue[] {
  const number = String(Math.round((highestNumber(cues) + 1) * 1000) / 1000);
  const cue = cueOfScene(scene, id, number);
  return [...cues, cues.length === 0 || runsByItself({ cues }) ? setCueDuration(cue, NEW_CLIP_MS) : cue];
}

/** The clip ends when it did. One that waits for GO has no end, and gets none. */
export const withClipFade = (cue: LightingCue, fadeMs: number): LightingCue =>
  cue.followMs === null ? { ...cue, fadeMs } : setCueDuration(cue, cueDurationMs(cue), fadeMs);

export const renumbered = (cues: readonly LightingCue[]): LightingCue[] =>
  cues.map((cue, index) => ({ ...cue, number: String(index + 1) }));

/** Each copy follows its original. */
export const duplicateClips = (cues: readonly LightingCue[], ids: readonly string[], newId: () => string) =>
  renumbered(cues.flatMap((cue) => (ids.includes(cue.id) ? [cue, { ...cue, id: newId() }] : [cue])));

export const removeClips = (cues: readonly LightingCue[], ids: readonly string[]): LightingCue[] =>
  renumbered(cues.filter(({ id }) => !ids.includes(id)));

/** List by list: the order in which Shift selects. */
export const allCueIds = ({ cueLists }: LightingShow): string[] =>
  cueLists.flatMap(({ cues }) => cues.map(({ id }) => id));
