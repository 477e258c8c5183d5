import type { LightingLook, LightingScene, LightingShow } from '../../../../shared/lighting/show.ts';
import { withoutEntry } from './entries.ts';

/** A light that is only named sets nothing. */
export const isEmptyLook = (look: LightingLook): boolean =>
  Object.values(look).every((levels) => Object.keys(levels).length === 0);

export const linksPalette = ({ paletteIds = [] }: LightingScene, id: string): boolean => paletteIds.includes(id);

export const linkPalette = (show: LightingShow, id: string, sceneId: string): LightingShow => ({
  ...show,
  scenes: show.scenes.map((scene) =>
    scene.id === sceneId && !linksPalette(scene, id)
      ? { ...scene, paletteIds: [...(scene.paletteIds ?? []), id] }
      : scene,
  ),
});

/** From that scene, or from all. */
export const unlinkPalette = (show: LightingShow, id: string, sceneId?: string): LightingShow => ({
  ...show,
  scenes: show.scenes.map((scene) =>
    scene.id === (sceneId ?? scene.id) && linksPalette(scene, id)
      ? { ...scene, paletteIds: scene.paletteIds?.filter((linked) => linked !== id) }
      : scene,
  ),
});

export const deletePalette = (show: LightingShow, id: string): LightingShow => ({
  ...unlinkPalette(show, id),
  palettes: withoutEntry(show.palettes, id),
});
