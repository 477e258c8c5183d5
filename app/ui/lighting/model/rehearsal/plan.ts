/*
 * Decides what a rehearsal of one cue would do, without doing it. The link arrives as unknown data
 * and is validated here, then looked up in a catalog of presentation ids and scenes. The plan that
 * comes back is blocked, ready or partial, and it names a scene and fade only when that scene was
 * found.
 */
import { isOneOf, isOptional, isRecordOf, isWholeWithin } from '../../../../shared/check.ts';
import type { LightingScene } from '../../../../shared/lighting/show.ts';
import { isSafeId } from '../../../../shared/lighting/values.ts';

/** A cue's link to a scene. It is only rehearsed: TAKE recalls nothing. */
export type ServiceCueLink = {
  readonly version: 1;
  readonly lightingSceneId: string;
  /** Absent: the scene's own. */
  readonly fadeMs?: number;
  /** What becomes of the cue when its scene is gone. */
  readonly missingLighting: 'stop' | 'presentation-only';
};

export const INVALID_LINK = 'Invalid or unsupported service cue link';
export const SCENE_MISSING = 'Lighting scene is missing';

const isFade = isWholeWithin(0, 60_000);
const linkMembers = {
  version: isOneOf([1]),
  lightingSceneId: isSafeId,
  fadeMs: isOptional(isFade),
  missingLighting: isOneOf(['stop', 'presentation-only']),
};
const hasLinkMembers = isRecordOf<ServiceCueLink>(linkMembers);

/**
 * Keys outside `linkMembers` are refused too, so a link with one extra member is invalid as a
 * whole.
 */
export const isServiceCueLink = (value: unknown): value is ServiceCueLink =>
  hasLinkMembers(value) && Object.keys(value).every((key) => Object.hasOwn(linkMembers, key));

/**
 * No link at all is valid: such a cue has no lighting. Each call returns a new array, which
 * planRehearsalCue relies on when it adds to it.
 */
export const validateServiceCueLink = (link: unknown): string[] =>
  link === undefined || isServiceCueLink(link) ? [] : [INVALID_LINK];

export type RehearsalCatalog = {
  readonly presentationIds: readonly string[];
  readonly lightingScenes: readonly Pick<LightingScene, 'id' | 'fadeMs'>[];
};

export type RehearsalPlan = {
  /** `partial`: the presentation runs, and the lights hold. */
  readonly status: 'blocked' | 'ready' | 'partial';
  readonly issues: readonly string[];
  readonly lighting?: { readonly sceneId: string; readonly fadeMs: number };
};

/**
 * Duplicates are refused because an id must point to one entry.
 */
const areIds = (ids: readonly string[], most: number): boolean =>
  ids.length <= most && ids.every(isSafeId) && new Set(ids).size === ids.length;

export function planRehearsalCue(cueId: string, link: unknown, catalog: RehearsalCatalog): RehearsalPlan {
  const { presentationIds, lightingScenes } = catalog;
  const sceneIds = lightingScenes.map(({ id }) => id);
  if (!isSafeId(cueId) || !areIds(presentationIds, 10_000) || !areIds(sceneIds, 256)) {
    return { status: 'blocked', issues: ['Invalid or ambiguous rehearsal catalog'] };
  }
  const issues = validateServiceCueLink(link);
  if (!presentationIds.includes(cueId)) issues.push('Presentation cue is missing');
  if (issues.length > 0) return { status: 'blocked', issues };
  // An invalid link has already returned as blocked, so what gets here without being a link is
  // `undefined`.
  if (!isServiceCueLink(link)) return { status: 'ready', issues };

  const scene = lightingScenes.find(({ id }) => id === link.lightingSceneId);
  if (!scene) return { status: link.missingLighting === 'stop' ? 'blocked' : 'partial', issues: [SCENE_MISSING] };
  // `??` lets a link's fade of 0 stand: 0 over a scene's 2000 gives a cut, and an absent fade
  // gives 2000.
  return { status: 'ready', issues, lighting: { sceneId: scene.id, fadeMs: link.fadeMs ?? scene.fadeMs } };
}
