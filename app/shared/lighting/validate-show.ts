import {
  growingAs,
  isAnyList,
  isAnyRecord,
  isAnything,
  isFlag,
  isListOf,
  isOptional,
  isRecordOf,
  isWholeWithin,
} from '../check.ts';
import { isRecord } from '../record.ts';
import { refuseUnless } from '../refusal.ts';
import { discreteAttribute } from './attributes.ts';
import { isEffectGroups, validateEffectGroups } from './effect-groups.ts';
import { isFadeCurve } from './fade.ts';
import { profilesByFixture } from './fixtures.ts';
import { isDiscreteChoiceValue } from './named-ranges.ts';
import { type FixtureProfile, profileHasAttribute } from './profiles.ts';
import type { LightingLook, LightingScene, LightingShow, SceneFolder, ShowPatch } from './show.ts';
import { isValidStageRoom } from './stage-room.ts';
import { isCollection, validateShowCollections } from './validate-collections.ts';
import { fixtureFaults, isFixtures, isProfiles, profileFaults } from './validate-patch.ts';
import { isList, isSafeId, isShowName, isUnitNumber, seenBefore } from './values.ts';

const isFolder = isRecordOf<SceneFolder>({ id: isSafeId, name: isShowName, parentId: isOptional(isSafeId) });

/** Its folder, its levels and its palettes have sentences of their own. */
const isScene = isRecordOf<LightingScene>({
  folderId: isAnything,
  id: isSafeId,
  name: isShowName,
  fadeMs: isWholeWithin(0, 60_000),
  fadeCurve: isOptional(isFadeCurve),
  favorite: isFlag,
  look: isAnyRecord,
  paletteIds: isAnything,
});

/** Whatever stands in it has sentences of its own. */
export const isShowFrame = isRecordOf<LightingShow>({
  // Older ones are written anew as the third.
  version: (version): version is 3 => isWholeWithin(1, 3)(version),
  name: isShowName,
  stageRoom: growingAs(isAnything, isValidStageRoom),
  profiles: growingAs(isAnyList, isProfiles),
  effectGroups: growingAs(isAnything, isEffectGroups),
  fixtures: growingAs(isAnyList, isFixtures),
  sceneFolders: growingAs(isAnything, isListOf(isFolder)),
  scenes: growingAs(isAnyList, isListOf(isScene)),
  cueLists: growingAs(isAnything, isCollection.cueLists),
  palettes: growingAs(isAnything, isCollection.palettes),
  effects: growingAs(isAnything, isCollection.effects),
  midiBindings: growingAs(isAnything, isCollection.midiBindings),
  timeline: growingAs(isAnything, isCollection.timeline),
});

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
  for (const folder of folders) {
    if (isFolder(folder) && !parents.has(folder.id)) parents.set(folder.id, folder.parentId);
    else yield 'Invalid or duplicate scene folder';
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
  for (const scene of scenes) {
    if (!isScene(scene)) {
      yield 'Invalid scene';
      continue;
    }
    const { id, name, folderId, look } = scene;
    if (seenBefore(ids, id)) yield `Duplicate scene ${id}`;
    if (folderId !== undefined && !parents.has(folderId)) yield 'Scene references a missing folder';
    yield* lookFaults(look, name, profiles);
  }
}

/** What is wrong with a show, in at most a hundred messages. Each stage trusts those before it, and waits for them. */
export function validateLightingShow(value: unknown): string[] {
  if (!isShowFrame(value)) return ['Invalid lighting show schema or version'];
  const { profiles, fixtures, scenes, stageRoom, effectGroups, sceneFolders } = value;
  if (profiles.length > 128 || fixtures.length > 512 || scenes.length > 256) {
    return ['Show exceeds profile, fixture or scene limits'];
  }
  const stages = [
    () => [
      stageRoom === undefined || isValidStageRoom(stageRoom) ? [] : ['Invalid stage room dimensions'],
      profileFaults(profiles),
    ],
    () => [fixtureFaults(fixtures, profiles)],
    () => [validateEffectGroups(effectGroups, value), libraryFaults(sceneFolders, scenes, profilesByFixture(value))],
    () => [validateShowCollections(value, (look) => validateLook(value, look, 'Look'))],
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

/** What is left of a look when lights, faders or choices have gone from the show. The look itself when nothing has. */
export function fittedLook(show: ShowPatch, look: LightingLook): LightingLook {
  if (validateLook(show, look, 'Look').length === 0) return look;
  const profiles = profilesByFixture(show);
  const fitted = Object.entries(look).flatMap(([id, levels]) => {
    const profile = profiles.get(id);
    const kept = Object.entries(levels).filter(
      ([attribute, level]) => profile && takesLevel(profile, attribute, level),
    );
    return kept.length > 0 ? [[id, Object.fromEntries(kept)] as const] : [];
  });
  return Object.fromEntries(fitted);
}

export function refuseMessages(messages: readonly string[]): void {
  refuseUnless(messages.length === 0, [...new Set(messages)].join('; '));
}

/** Fails with all that is wrong. */
export function refuseUnsound(show: unknown): asserts show is LightingShow {
  refuseMessages(validateLightingShow(show));
}

/** How every edit of a show ends: the show itself, or a refusal. */
export function checkedShow(show: LightingShow): LightingShow {
  refuseUnsound(show);
  return show;
}
