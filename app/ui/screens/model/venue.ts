/** A screen on the plan of a room. */
export type VenueScreen = {
  readonly id: string;
  readonly name: string;
  /** Its centre, 0 to 1 across and down the plan. */
  readonly x: number;
  readonly y: number;
  readonly facing: 'audience' | 'stage';
  readonly outputId: string | null;
  readonly displayId: string | null;
};

export type VenueLayout = {
  readonly version: 1;
  readonly id: string;
  readonly name: string;
  readonly locked: boolean;
  readonly screens: readonly VenueScreen[];
};

type Place = readonly [id: string, name: string, x: number];

const presets = {
  single: { audience: [['audience-1', 'Center Main', 0.5]], stage: [] },
  '2+1': {
    audience: [
      ['audience-1', 'Left Main', 0.3],
      ['audience-2', 'Right Main', 0.7],
    ],
    stage: [['stage-1', 'Stage Confidence', 0.5]],
  },
  '3+2': {
    audience: [
      ['audience-1', 'Left Main', 0.2],
      ['audience-2', 'Center Main', 0.5],
      ['audience-3', 'Right Main', 0.8],
    ],
    stage: [
      ['stage-1', 'Stage Left', 0.3],
      ['stage-2', 'Stage Right', 0.7],
    ],
  },
} as const satisfies Record<string, { readonly audience: readonly Place[]; readonly stage: readonly Place[] }>;

export type VenuePreset = keyof typeof presets;

export function buildVenuePreset(
  preset: VenuePreset,
  id: string,
  name: string,
  audienceOutputId: string | null,
  stageOutputId: string | null,
): VenueLayout {
  const hung = (facing: VenueScreen['facing'], y: number, outputId: string | null) =>
    presets[preset][facing].map(
      ([screenId, screenName, x]: Place): VenueScreen => ({
        id: screenId,
        name: screenName,
        x,
        y,
        facing,
        outputId,
        displayId: null,
      }),
    );
  const screens = [...hung('audience', 0.25, audienceOutputId), ...hung('stage', 0.75, stageOutputId)];
  return { version: 1, id, name, locked: false, screens };
}
