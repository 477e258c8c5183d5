import { asRecord, isRecord } from '../record.ts';
import { refuseUnless } from '../refusal.ts';
import { discreteAttribute } from './attributes.ts';
import { validateEffectGroups } from './effect-groups.ts';
import { isFadeCurve } from './fade.ts';
import { profilesByFixture } from './fixtures.ts';
import { isDiscreteChoiceValue } from './named-ranges.ts';
import { type FixtureProfile, profileHasAttribute } from './profiles.ts';
import type { LightingLook, LightingShow, ShowPatch } from './show.ts';
import { isValidStageRoom } from './stage-room.ts';
import { validateShowCollections } from './validate-collections.ts';
import { fixtureFaults, profileFaults } from './validate-patch.ts';
import { isIntegerInRange, isList, isSafeId, isShowName, isUnitNumber, seenBefore } from './values.ts';

type Profiles = ReadonlyMap<unknown, FixtureProfile>;

/** The first hundred messages; the checks behind them don't run. */
function firstMessages(...checks: readonly Iterable<string>[]): string[] {
  const messages: string[] = [];
  for (const check of checks) {
    for (const message of check) if (messages.push(message) === 100) return messages;
  }
  return messages;
}

function takesLevel(profile: FixtureProfile, attribute: string, level: unknown): boolean {
  const discrete = profile.discreteSlots?.find(({ slot }) => discreteAttribute(slot) === attribute);
  return discrete
    ? isDiscreteChoiceValue(discrete, level)
    : isUnitNumber(level) && profileHasAttribute(profile, attribute);
}

function* lookFaults(look: unknown, sceneName: string, profiles: Profiles): Generator<string> {
  if (!isRecord(look)) return yield 'Invalid scene';
  for (const [id, levels] of Object.entries(look)) {
    const profile = profiles.get(id);
    if (!profile || !isRecord(levels)) {
      yield `Scene ${sceneName} references a missing fixture`;
      continue;
    }
    for (const attribute of Object.keys(levels)) {
      if (!takesLevel(profile, attribute, levels[attribute])) yield `Unsupported scene attribute ${id}/${attribute}`;
    }
  }
}

/** Gives the ids of the sound folders to `parents`, each with its parent. */
function* folderFaults(folders: unknown, parents: Map<unknown, string | undefined>): Generator<string> {
  if (folders === undefined) return;
  if (!isList(folders, 256)) return yield 'Invalid scene folders';
  for (const { id, name, parentId } of folders.map(asRecord)) {
    if (isSafeId(id) && isShowName(name) && (parentId === undefined || isSafeId(parentId)) && !parents.has(id)) {
      parents.set(id, parentId);
    } else yield 'Invalid or duplicate scene folder';
  }
  for (const [id, first] of parents) {
    const visited = new Set([id]);
    let parent = first;
    while (parents.has(parent) && !seenBefore(visited, parent)) parent = parents.get(parent);
    if (parent !== undefined) yield 'Missing or circular scene folder parent';
  }
}

function* libraryFaults(folders: unknown, scenes: readonly unknown[], profiles: Profiles): Generator<string> {
  const parents = new Map<unknown, string | undefined>();
  yield* folderFaults(folders, parents);
  const ids = new Set<string>();
  for (const { id, name, fadeMs, fadeCurve = 'linear', favorite, folderId, look } of scenes.map(asRecord)) {
    const sound =
      isSafeId(id) &&
      isShowName(name) &&
      isIntegerInRange(fadeMs, 0, 60_000) &&
      isFadeCurve(fadeCurve) &&
      typeof favorite === 'boolean' &&
      isRecord(look);
    if (!sound) {
      yield 'Invalid scene';
      continue;
    }
    if (seenBefore(ids, id)) yield `Duplicate scene ${id}`;
    if (folderId !== undefined && !parents.has(folderId)) yield 'Scene references a missing folder';
    yield* lookFaults(look, name, profiles);
  }
}

/** What is wrong with a show, in at most a hundred messages. Each stage trusts those before it, and waits for them. */
export function validateLightingShow(value: unknown): string[] {
  const { version, name, profiles, fixtures, scenes, stageRoom, effectGroups, sceneFolders } = asRecord(value);
  if (
    !(isIntegerInRange(version, 1, 3) && isShowName(name) && isList(profiles) && isList(fixtures) && isList(scenes))
  ) {
    return ['Invalid lighting show schema or version'];
  }
  if (profiles.length > 128 || fixtures.length > 512 || scenes.length > 256) {
    return ['Show exceeds profile, fixture or scene limits'];
  }
  const show = value as LightingShow;
  const stages = [
    () => [
      stageRoom === undefined || isValidStageRoom(stageRoom) ? [] : ['Invalid stage room dimensions'],
      profileFaults(profiles),
    ],
    () => [fixtureFaults(fixtures, show.profiles)],
    () => [validateEffectGroups(effectGroups, show), libraryFaults(sceneFolders, scenes, profilesByFixture(show))],
    () => [validateShowCollections(show, (look) => validateLook(show, look, 'Look'))],
  ];
  for (const stage of stages) {
    const messages = firstMessages(...stage());
    if (messages.length > 0) return messages;
  }
  return [];
}

/** What keeps a look from being a scene, of this name, of a sound show. The show itself is not checked again. */
export function validateLook(show: ShowPatch, look: unknown, sceneName: string): string[] {
  return firstMessages(lookFaults(look, sceneName, profilesByFixture(show)));
}

export function isLookOf(show: ShowPatch, look: unknown): look is LightingLook {
  return validateLook(show, look, 'Look').length === 0;
}

export function refuseMessages(messages: readonly string[]): void {
  refuseUnless(messages.length === 0, messages.join('; '));
}

/** How every edit of a show ends: the show itself, or a refusal with all that is wrong. */
export function checkedShow(show: LightingShow): LightingShow {
  refuseMessages(validateLightingShow(show));
  return show;
}
