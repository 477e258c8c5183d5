/*
 * Builds the screens of a preset from one table of places, and recognises a preset by building
 * those screens again and comparing. Because both ways go through `screensOf`, a change to the
 * table changes what is built and what is detected together. Venues saved with the old places
 * would then be detected as custom.
 */
import { Refusal } from '../../../shared/refusal.ts';
import { USUAL_HEIGHT, USUAL_WIDTH } from './screen-box.ts';
import { type Facing, facings, isVenueLayout, type VenueLayout, type VenueScreen } from './venue.ts';

export const venuePresets = ['single', '2+1', '3+2'] as const;
export type VenuePreset = (typeof venuePresets)[number];

/**
 * 'custom' can be detected but not built: it isn't among `venuePresets`, so `buildVenuePreset`
 * refuses it.
 */
export const presetChoices = ['3+2', '2+1', 'single', 'custom'] as const;
export type PresetChoice = (typeof presetChoices)[number];

/** The feeds that new screens show. */
export type DefaultOutputs = Readonly<Record<Facing, string | null>>;

/** How far down the plan new screens hang. */
export const rowOf: Readonly<Record<Facing, number>> = { audience: 0.25, stage: 0.75 };

/** Names, with their places across the plan. */
const rows: Readonly<Record<VenuePreset, Readonly<Record<Facing, Readonly<Record<string, number>>>>>> = {
  single: { audience: { 'Center Main': 0.5 }, stage: {} },
  '2+1': { audience: { 'Left Main': 0.3, 'Right Main': 0.7 }, stage: { 'Stage Confidence': 0.5 } },
  '3+2': {
    audience: { 'Left Main': 0.2, 'Center Main': 0.5, 'Right Main': 0.8 },
    stage: { 'Stage Left': 0.3, 'Stage Right': 0.7 },
  },
};

/**
 * Ids count from one within each facing, in the order of the table. '2+1' gives audience-1 at x
 * 0.3, audience-2 at 0.7, both at y 0.25, and stage-1 at 0.5, 0.75.
 */
const screensOf = (preset: VenuePreset, outputs?: DefaultOutputs): readonly VenueScreen[] =>
  facings.flatMap((facing) =>
    Object.entries(rows[preset][facing]).map(([name, x], index) => ({
      id: `${facing}-${index + 1}`,
      name,
      x,
      y: rowOf[facing],
      facing,
      outputId: outputs?.[facing] ?? null,
      displayId: null,
    })),
  );

export function buildVenuePreset(
  preset: VenuePreset,
  id: string,
  name: string,
  audienceOutputId: string | null,
  stageOutputId: string | null,
): VenueLayout {
  if (!venuePresets.includes(preset)) throw new Refusal('Unknown screen preset');
  const screens = screensOf(preset, { audience: audienceOutputId, stage: stageOutputId });
  const venue = { version: 1, id, name, locked: false, screens };
  // The id, name and feeds come from the caller, so the finished venue is checked whole; the check
  // also narrows it to the return type.
  if (!isVenueLayout(venue)) throw new Refusal('Invalid venue preset settings');
  return venue;
}

/**
 * Places that went through arithmetic differ in the last digits: 0.30004 still counts as 0.3,
 * 0.301 doesn't.
 */
const isNear = (one: number, other: number): boolean => Math.abs(one - other) <= 1e-4;

/**
 * A screen without its own width or height counts as the usual size. With no model the facing
 * already fails, so the model's place is read only where there is one.
 */
const hangsLike = ({ facing, x, y, width = USUAL_WIDTH, height = USUAL_HEIGHT }: VenueScreen, model?: VenueScreen) =>
  facing === model?.facing &&
  isNear(x, model.x) &&
  isNear(y, model.y) &&
  isNear(width, USUAL_WIDTH) &&
  isNear(height, USUAL_HEIGHT);

/** By where the screens hang; what they are called and what they show doesn't matter. */
export function detectVenuePreset({ screens }: VenueLayout): PresetChoice {
  const matches = (preset: VenuePreset): boolean => {
    const models = screensOf(preset);
    // Screens are paired by index, so the same places in another order are custom.
    return models.length === screens.length && screens.every((screen, index) => hangsLike(screen, models[index]));
  };
  return venuePresets.find(matches) ?? 'custom';
}
