import type { LightingCue } from '../../../shared/lighting/collections.ts';
import { type LightingShow, newLightingShow, type PatchedFixture } from '../../../shared/lighting/show.ts';

export const light = (id: string, profileId: string, address: number, group = 'Stage'): PatchedFixture => ({
  id,
  name: id,
  group,
  profileId,
  universe: 1,
  address,
  x: 0.5,
  y: 0.5,
});

const cue = (number: string, sceneId: string): LightingCue => ({
  id: `cue-${number}`,
  number,
  name: sceneId,
  sceneId,
  fadeMs: 0,
  delayMs: 0,
  followMs: 60_000,
  block: false,
});

/** A dimmer at 1 and an RGB light at 2, two scenes, and a list that plays each for a minute. */
export const smallRig = (): LightingShow => ({
  ...newLightingShow(),
  fixtures: [light('Pulpit', 'generic-dimmer', 1, 'Front'), light('Wash', 'generic-3', 2)],
  scenes: [
    { id: 'sermon', name: 'Sermon', fadeMs: 0, favorite: false, look: { Pulpit: { intensity: 1 } } },
    { id: 'dawn', name: 'Dawn', fadeMs: 60_000, favorite: false, look: { Wash: { intensity: 1, red: 1 } } },
  ],
  cueLists: [{ id: 'song', name: 'Song', tracking: false, cues: [cue('1', 'sermon'), cue('2', 'dawn')] }],
});

/** The small rig with a tracking list: the pulpit, then a red wash, on which a blue one follows by itself. */
export function threeCues(): LightingShow {
  const { scenes, ...rig } = smallRig();
  const wash = (id: string, name: string, red: number, blue: number) => ({
    id,
    name,
    fadeMs: 0,
    favorite: false,
    look: { Wash: { intensity: 1, red, blue } },
  });
  const cues = [
    { ...cue('1', 'sermon'), followMs: null },
    { ...cue('2', 'red'), followMs: 1000 },
    { ...cue('3', 'blue'), followMs: null },
  ];
  return {
    ...rig,
    scenes: [...scenes, wash('red', 'Red', 1, 0), wash('blue', 'Blue', 0, 1)],
    cueLists: [{ id: 'service', name: 'Service', tracking: true, cues }],
  };
}
