/*
 * Gathers what an operator should know before rehearsing a cue into a list of checks with
 * messages. The show is validated first, and its scenes feed planRehearsalCue only if it is sound.
 * The plan's issues are then split between the presentation and the scene verdicts, so that each
 * fault appears under its own heading.
 */
import type { LightingShow } from '../../../../shared/lighting/show.ts';
import { validateLightingShow } from '../../../../shared/lighting/validate-show.ts';
import { asRecord } from '../../../../shared/record.ts';
import type { Cue } from '../../../queue/model/cue.ts';
import { INVALID_LINK, planRehearsalCue, type RehearsalPlan, SCENE_MISSING, validateServiceCueLink } from './plan.ts';

export type RehearsalCheck = {
  readonly id: 'presentation' | 'patch' | 'scene' | 'save' | 'destinations';
  readonly label: string;
  readonly status: 'passed' | 'warning' | 'blocked' | 'not-checked';
  readonly message: string;
};

export type RehearsalPreflightResult = {
  readonly checks: readonly RehearsalCheck[];
  readonly showValid: boolean;
  readonly canSave: boolean;
  readonly blocked: boolean;
  readonly partial: boolean;
};

type Verdict = Pick<RehearsalCheck, 'status' | 'message'>;

const blocked = (message: string): Verdict => ({ status: 'blocked', message });
const passed = (message: string): Verdict => ({ status: 'passed', message });

export function rehearsalPreflight(
  cue: Cue,
  show: LightingShow | undefined,
  presentationIds: readonly string[],
): RehearsalPreflightResult {
  const faults = show ? validateLightingShow(show) : ['Lighting show unavailable'];
  // From here on an invalid show is handled like an absent one.
  const sound = faults.length === 0 ? show : undefined;
  // Without a sound show the catalog has no scenes, so a valid link's scene counts as missing.
  const plan = planRehearsalCue(cue.id, cue.serviceCue, { presentationIds, lightingScenes: sound?.scenes ?? [] });
  // Looks at the link's form alone. A link to a scene that is gone can still be saved.
  const canSave = validateServiceCueLink(cue.serviceCue).length === 0;
  // At most four faults are shown, to keep the message short.
  const patch = sound
    ? passed(`${sound.fixtures.length} fixtures / patch validated`)
    : blocked(faults.slice(0, 4).join('; '));
  const save = canSave
    ? passed('Cue link can be saved with this project on this computer')
    : blocked('Fix the lighting link before saving this project.');
  const checks: readonly RehearsalCheck[] = [
    { id: 'presentation', label: 'Presentation', ...presentationVerdict(cue, plan) },
    { id: 'patch', label: 'Lighting show / patch', ...patch },
    { id: 'scene', label: 'Lighting scene', ...sceneVerdict(cue.serviceCue, sound, plan) },
    { id: 'save', label: 'Project save', ...save },
    {
      id: 'destinations',
      label: 'Hardware / destinations',
      status: 'not-checked',
      message: 'Not checked / rehearsal only; no device or destination contacted',
    },
  ];
  // `blocked` comes from the checks and `partial` from the plan, so both can be true: an
  // unavailable show blocks the patch check while a presentation-only link still makes the plan
  // partial. Warnings and unchecked items don't block.
  return {
    checks,
    showValid: sound !== undefined,
    canSave,
    blocked: checks.some(({ status }) => status === 'blocked'),
    partial: plan.status === 'partial',
  };
}

/**
 * A composition is blocked whatever the plan says.
 */
function presentationVerdict({ composition }: Cue, { issues }: RehearsalPlan): Verdict {
  if (composition) {
    return blocked('Layer compositions are not supported in rehearsal. Select a text, scripture or lyric cue.');
  }
  // Link and scene issues are left to sceneVerdict. What remains is a missing cue or a bad
  // catalog.
  const own = issues.filter((issue) => issue !== SCENE_MISSING && issue !== INVALID_LINK);
  return own.length > 0 ? blocked(own.join('; ')) : passed('Selected presentation cue is available');
}

/**
 * The order matters: no link, no scene chosen, a malformed link, and last a scene that is missing.
 * Each earlier case has a more exact message than the later ones would give.
 */
function sceneVerdict(link: unknown, show: LightingShow | undefined, { status, issues }: RehearsalPlan): Verdict {
  if (link === undefined) return passed('Presentation only / no lighting link');
  if (asRecord(link).lightingSceneId === '') {
    // An absent or invalid show is `undefined` here, which isn't 0, so it gets the second message.
    return show?.scenes.length === 0
      ? blocked('No saved lighting scenes. Add a scene in Lighting Control or remove the lighting link.')
      : blocked('Choose a saved lighting scene or remove the lighting link.');
  }
  if (validateServiceCueLink(link).length > 0) {
    return blocked('Invalid lighting link. Check the scene, fade (0-60 seconds) and missing-lighting policy.');
  }
  if (!issues.includes(SCENE_MISSING)) return passed('Linked scene is available');
  return status === 'partial'
    ? { status: 'warning', message: 'Scene missing / presentation-only allowed; held lighting stays unchanged' }
    : blocked('Linked scene missing. Select another scene or remove the lighting link.');
}
