import type { LightingMidiBinding } from '../../../shared/lighting/collections.ts';
import { findFreeDmxAddress } from '../../../shared/lighting/fixtures.ts';
import type { LightingScene, LightingShow, PatchedFixture } from '../../../shared/lighting/show.ts';
import { besideOthers, nextPlace } from './light-places.ts';

export const LONGEST_NAME = 160;

export const changeFixture = (show: LightingShow, id: string, change: Partial<PatchedFixture>): LightingShow => ({
  ...show,
  fixtures: show.fixtures.map((fixture) => (fixture.id === id ? { ...fixture, ...change } : fixture)),
});

export const changeScene = (show: LightingShow, id: string, change: Partial<LightingScene>): LightingShow => ({
  ...show,
  scenes: show.scenes.map((scene) => (scene.id === id ? { ...scene, ...change } : scene)),
});

export const withFixtures = (show: LightingShow, fixtures: readonly PatchedFixture[]): LightingShow => ({
  ...show,
  fixtures: [...show.fixtures, ...fixtures],
});

/** Each where no other hangs. */
export const withHungFixtures = (show: LightingShow, fixtures: readonly PatchedFixture[]): LightingShow =>
  fixtures.reduce((before, light) => withFixtures(before, [besideOthers(light, before.fixtures)]), show);

export const withScenes = (show: LightingShow, scenes: readonly LightingScene[]): LightingShow => ({
  ...show,
  scenes: [...show.scenes, ...scenes],
});

export const copyName = (name: string): string => `${name} copy`.slice(0, LONGEST_NAME);

/** At the first free address of its universe, and beside the other. */
export function duplicateFixture(show: LightingShow, fixture: PatchedFixture, id: string): LightingShow {
  const address = findFreeDmxAddress(show, fixture.profileId, fixture.universe);
  const copy = { ...fixture, id, name: copyName(fixture.name), address };
  return withHungFixtures(show, [copy]);
}

/** One more light, at the first free address. */
export function autoPatchFixture(
  show: LightingShow,
  light: Pick<PatchedFixture, 'id' | 'name' | 'group' | 'profileId' | 'universe'>,
): LightingShow {
  const address = findFreeDmxAddress(show, light.profileId, light.universe);
  return withFixtures(show, [{ ...light, name: light.name.trim(), address, ...nextPlace(show.fixtures) }]);
}

/** The first name becomes the light's own group. */
export function setFixtureGroups(show: LightingShow, id: string, names: readonly string[]): LightingShow {
  const [group = '', ...groups] = new Set(names.filter(Boolean));
  return changeFixture(show, id, { group, groups });
}

const isMappedTo = ({ action }: LightingMidiBinding, sceneId: string): boolean =>
  action.kind === 'scene' && action.target === sceneId;

/** With every cue, MIDI mapping and marker that plays it. */
export const deleteScene = (show: LightingShow, id: string): LightingShow => ({
  ...show,
  scenes: show.scenes.filter((scene) => scene.id !== id),
  cueLists: show.cueLists.map((list) => ({ ...list, cues: list.cues.filter(({ sceneId }) => sceneId !== id) })),
  midiBindings: show.midiBindings.filter((binding) => !isMappedTo(binding, id)),
  timeline: show.timeline.filter(({ sceneId }) => sceneId !== id),
});

/** What `deleteScene` takes along, in words; empty where nothing plays the scene. */
export function lostWithScene({ cueLists, midiBindings, timeline }: LightingShow, id: string): string {
  const counts = {
    cues: cueLists.flatMap(({ cues }) => cues).filter(({ sceneId }) => sceneId === id).length,
    'MIDI mappings': midiBindings.filter((binding) => isMappedTo(binding, id)).length,
    'timeline markers': timeline.filter(({ sceneId }) => sceneId === id).length,
  };
  const lost = Object.entries(counts).filter(([, count]) => count > 0);
  return lost.map(([what, count]) => `${what} ${count}`).join(', ');
}
