/** One channel of a fixture: what it controls, and the slot that carries it, counted from 1. */
type ProfileChannel = { readonly attribute: string; readonly coarse: number; readonly home: number };

/** The channels of one mode of a fixture type. */
export type FixtureProfile = {
  readonly id: string;
  readonly name: string;
  readonly footprint: number;
  /** Without a dimmer channel: its colours are scaled instead. */
  readonly virtualIntensity: boolean;
  readonly channels: readonly ProfileChannel[];
};

/** The rig, and everything that is played on it. */
export type LightingShow = {
  readonly version: 3;
  readonly name: string;
  readonly profiles: readonly FixtureProfile[];
  readonly fixtures: readonly unknown[];
  readonly scenes: readonly unknown[];
  readonly palettes: readonly unknown[];
  readonly cueLists: readonly unknown[];
  readonly effects: readonly unknown[];
  readonly midiBindings: readonly unknown[];
  readonly timeline: readonly unknown[];
};

const example = (id: string, name: string, ...attributes: readonly string[]): FixtureProfile => ({
  id,
  name: `${name} (example)`,
  footprint: attributes.length,
  virtualIntensity: !attributes.includes('intensity'),
  channels: attributes.map((attribute, index) => ({ attribute, coarse: index + 1, home: 0 })),
});

const genericExampleProfiles: readonly FixtureProfile[] = [
  example('generic-dimmer', 'Generic Dimmer', 'intensity'),
  example('generic-3', 'Generic RGB', 'red', 'green', 'blue'),
  example('generic-4', 'Generic RGBW', 'red', 'green', 'blue', 'white'),
  example('generic-6', 'Generic RGBWA/UV', 'red', 'green', 'blue', 'white', 'amber', 'uv'),
];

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
