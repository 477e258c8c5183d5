import type { FixtureAttribute } from './attributes.ts';
import type { ShowCollections } from './collections.ts';
import type { EffectGroup } from './effect-groups.ts';
import type { FadeCurve } from './fade.ts';
import { type FixtureProfile, genericExampleProfiles } from './profiles.ts';
import type { StagePlacement } from './stage-placement.ts';
import type { StageRoom } from './stage-room.ts';

export const UNIVERSES = 16;
export const SLOTS = 512;

/** By fixture id, then by attribute: levels from 0 to 1. What a look leaves out, it doesn't set. */
export type LightingLook = Readonly<Record<string, Readonly<Record<string, number>>>>;

export type PatchedFixture = {
  readonly id: string;
  readonly name: string;
  /** The primary group; may be empty. */
  readonly group: string;
  readonly groups?: readonly string[];
  readonly profileId: string;
  readonly universe: number;
  readonly address: number;
  /** On the rig plot: from its left edge (0) to its right (1). */
  readonly x: number;
  /** From the back of the stage (0) to its front (1). */
  readonly y: number;
  readonly stagePlacement?: StagePlacement;
  readonly invertPan?: boolean;
  readonly invertTilt?: boolean;
  /** What group masters scale, in place of the intensity. */
  readonly groupIntensityAttribute?: FixtureAttribute;
};

export type SceneFolder = { readonly id: string; readonly name: string; readonly parentId?: string };

export type LightingScene = {
  readonly folderId?: string;
  readonly id: string;
  readonly name: string;
  /** When it is recalled by itself; a cue brings its own. */
  readonly fadeMs: number;
  readonly fadeCurve?: FadeCurve;
  readonly favorite: boolean;
  readonly look: LightingLook;
  readonly paletteIds?: readonly string[];
};

/** The rig, and everything that is played on it. */
export type LightingShow = ShowCollections & {
  readonly version: 3;
  readonly name: string;
  readonly stageRoom?: StageRoom;
  readonly profiles: readonly FixtureProfile[];
  readonly effectGroups?: readonly EffectGroup[];
  readonly fixtures: readonly PatchedFixture[];
  readonly sceneFolders?: readonly SceneFolder[];
  readonly scenes: readonly LightingScene[];
};

/** The part of a show that says which lights there are. */
export type ShowPatch = Pick<LightingShow, 'profiles' | 'fixtures'>;

export function newLightingShow(): LightingShow {
  return {
    version: 3,
    name: 'Untitled lighting show',
    profiles: genericExampleProfiles,
    fixtures: [],
    scenes: [],
    palettes: [],
    cueLists: [],
    effects: [],
    midiBindings: [],
    timeline: [],
  };
}
