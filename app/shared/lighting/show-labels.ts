import { sameContent } from '../keep.ts';
import type { LightingShow } from './show.ts';

const withoutLabels = (show: LightingShow) => ({
  ...show,
  name: undefined,
  stageRoom: undefined,
  fixtures: show.fixtures.map((fixture) => ({
    ...fixture,
    name: undefined,
    x: undefined,
    y: undefined,
    stagePlacement: undefined,
  })),
  profiles: show.profiles.map((profile) => ({ ...profile, faders: undefined })),
  sceneFolders: undefined,
  scenes: show.scenes.map((scene) => ({ ...scene, favorite: undefined, folderId: undefined })),
});

/** Whether they differ only in how things are called, filed and drawn: then no engine need hear of the change. */
export const sameShowIgnoringLabels = (one: LightingShow, other: LightingShow): boolean =>
  sameContent(withoutLabels(one), withoutLabels(other));

const withoutLayout = (show: LightingShow) => ({
  ...show,
  stageRoom: undefined,
  fixtures: show.fixtures.map((fixture) => ({ ...fixture, stagePlacement: undefined })),
});

/** Whether they differ only in the room, and in where its lights hang and point. */
export const sameShowIgnoringLayout = (one: LightingShow, other: LightingShow): boolean =>
  sameContent(withoutLayout(one), withoutLayout(other));
