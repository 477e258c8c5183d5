import { type PatchedLight, patchedLights } from './fixtures.ts';
import { profileHasAttribute } from './profiles.ts';
import type { LightingScene, ShowPatch } from './show.ts';

const moods = [
  { name: 'Welcome', intensity: 0.65, red: 1, green: 0.8, blue: 0.55 },
  { name: 'Scripture Reading', intensity: 0.8, red: 1, green: 1, blue: 1 },
  { name: 'Preaching', intensity: 0.85, red: 1, green: 0.95, blue: 0.8 },
  { name: 'Soft Worship', intensity: 0.45, red: 0.45, green: 0.6, blue: 1 },
  { name: 'Celebration', intensity: 0.75, red: 1, green: 0.65, blue: 0.3 },
  { name: 'Choir Performance', intensity: 0.8, red: 1, green: 0.85, blue: 0.65 },
  { name: 'Closing', intensity: 0.4, red: 1, green: 0.6, blue: 0.4 },
];

type Mood = Omit<(typeof moods)[number], 'name'>;

/** Faces stay white and even for the cameras, and nobody in the seats is dazzled. */
function levelsFor({ fixture, profile }: PatchedLight, mood: Mood): Record<string, number> {
  let levels = mood;
  if (/face|front|camera/i.test(fixture.group)) levels = { intensity: 0.8, red: 1, green: 1, blue: 1 };
  else if (/audience/i.test(fixture.group)) levels = { ...mood, intensity: Math.min(0.3, mood.intensity) };
  return Object.fromEntries(Object.entries(levels).filter(([attribute]) => profileHasAttribute(profile, attribute)));
}

export function starterServiceScenes(
  show: ShowPatch,
  fixtureIds: readonly string[],
  newId: () => string,
): LightingScene[] {
  const lights = patchedLights(show).filter(({ fixture }) => fixtureIds.includes(fixture.id));
  return moods.map(({ name, ...mood }) => ({
    id: newId(),
    name,
    fadeMs: 2500,
    favorite: false,
    look: Object.fromEntries(lights.map((light) => [light.fixture.id, levelsFor(light, mood)])),
  }));
}
