import { discreteAttribute, fixtureAttributes } from '../../../shared/lighting/attributes.ts';
import type { FadeCurve } from '../../../shared/lighting/fade.ts';
import { completeLook } from '../../../shared/lighting/looks.ts';
import { profileHasAttribute } from '../../../shared/lighting/profiles.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingLook, LightingScene, LightingShow, SceneFolder } from '../../../shared/lighting/show.ts';
import { checkedShow } from '../../../shared/lighting/validate-show.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { lightsOf } from './programmer.ts';
import { changeScene, withScenes } from './show-edits.ts';

export const SCENE_GONE = 'Scene no longer exists';

const curveLabels = { linear: 'Linear', 'ease-in': 'Ease in', 'ease-out': 'Ease out', 'ease-in-out': 'Ease in/out' };

export const fadeCurveLabel = (curve: FadeCurve = 'linear'): string => curveLabels[curve];

/** A scene of what the look gives those lights, found to fit into the show. */
export function buildSceneFromSelection(
  show: LightingShow,
  fixtureIds: readonly string[],
  look: LightingLook,
  name: string,
  fadeMs: number,
  id: string,
): LightingScene {
  const entries = lightsOf(show, fixtureIds).flatMap(({ fixture, profile }) => {
    const levels = [
      ...fixtureAttributes.filter((attribute) => profileHasAttribute(profile, attribute)),
      ...(profile.discreteSlots ?? [])
        .map(({ slot }) => slot)
        .sort((a, b) => a - b)
        .map(discreteAttribute),
    ]
      .map((attribute) => [attribute, look[fixture.id]?.[attribute]])
      .filter(([, level]) => level !== undefined);
    return levels.length > 0 ? [[fixture.id, Object.fromEntries(levels)]] : [];
  });
  refuseUnless(entries.length > 0, 'Select lights with a look to save');
  const scene = { id, name: name.trim(), fadeMs, favorite: false, look: Object.fromEntries(entries) };
  checkedShow(withScenes(show, [scene]));
  return scene;
}

/** Every channel of every light, so that recalling it gives this stage whatever stood there before. */
export function sceneFromStageLook(
  show: LightingShow,
  stageLook: LightingLook,
  name: string,
  fadeMs: number,
  id: string,
): LightingScene {
  const look = completeLook(show, stageLook);
  return buildSceneFromSelection(show, Object.keys(look), look, name, fadeMs, id);
}

/** By itself or in a cue; the last one of a list that tracks. An older companion tells only its name. */
export const sceneOnStage = (
  { scenes }: LightingShow,
  report: Pick<LightingEngineSnapshot, 'playback' | 'activeScene'> | undefined,
): string | undefined => report?.playback.sceneId || scenes.find(({ name }) => name === report?.activeScene)?.id;

/** Those that the scene follows, in words. */
export function palettesOf({ scenes, palettes }: LightingShow, sceneId: string): string {
  const followed = scenes.find(({ id }) => id === sceneId)?.paletteIds ?? [];
  const names = palettes.filter(({ id }) => followed.includes(id)).map(({ name }) => `"${name}"`);
  return names.length > 0 ? `palette ${names.join(', ')}` : '';
}

/** It has its own levels from then on, and no palettes. */
export function updateSceneFromLook(show: LightingShow, sceneId: string, stageLook: LightingLook): LightingShow {
  const scene = show.scenes.find(({ id }) => id === sceneId);
  refuseUnless(scene !== undefined, SCENE_GONE);
  // Cues and markers that play the scene would miss it while it is taken out.
  const rig = { ...show, scenes: [], cueLists: [], midiBindings: [], timeline: [] };
  const { look } = sceneFromStageLook(rig, stageLook, scene.name, scene.fadeMs, sceneId);
  return checkedShow(changeScene(show, sceneId, { look, paletteIds: [] }));
}

/** The empty id is the top level. */
export const moveScenesToFolder = (
  show: LightingShow,
  sceneIds: readonly string[],
  folderId: string,
): LightingShow => ({
  ...show,
  scenes: show.scenes.map((scene) =>
    sceneIds.includes(scene.id) ? { ...scene, folderId: folderId || undefined } : scene,
  ),
});

/** What it held moves up a level. */
export function deleteSceneFolder(show: LightingShow, folderId: string): LightingShow {
  const folders = show.sceneFolders ?? [];
  const parentId = folders.find(({ id }) => id === folderId)?.parentId;
  const held = scenesIn(show, folderId).map(({ id }) => id);
  return {
    ...moveScenesToFolder(show, held, parentId ?? ''),
    sceneFolders: folders
      .filter(({ id }) => id !== folderId)
      .map((folder) => (folder.parentId === folderId ? { ...folder, parentId } : folder)),
  };
}

/** In place of the folder with its id, or after the others. */
export function withSceneFolder(show: LightingShow, folder: SceneFolder): LightingShow {
  const folders = show.sceneFolders ?? [];
  const at = folders.findIndex(({ id }) => id === folder.id);
  return { ...show, sceneFolders: at < 0 ? [...folders, folder] : folders.with(at, folder) };
}

/** Favourites first. */
export const scenesIn = ({ scenes }: LightingShow, folderId: string): readonly LightingScene[] =>
  scenes.filter((scene) => (scene.folderId ?? '') === folderId).sort((a, b) => Number(b.favorite) - Number(a.favorite));

/** From the top level down to that folder; empty when there is no such folder. */
export function folderPath(folders: readonly SceneFolder[], folderId: string | undefined): readonly SceneFolder[] {
  const folder = folders.find(({ id }) => id === folderId);
  return folder ? [...folderPath(folders, folder.parentId), folder] : [];
}
