import { buildVenuePreset, type DefaultOutputs, detectVenuePreset, type PresetChoice } from './presets.ts';
import { activeVenue, collectionOf, type VenueLayout, type VenueLayoutCollection, type VenueScreen } from './venue.ts';

/** The venues as they are being edited. Nothing of it is kept until the operator saves. */
export type Layouts = {
  readonly collection: VenueLayoutCollection;
  readonly dirty: boolean;
  /** What is stored can't be read: nothing may be changed, lest it be overwritten. */
  readonly storageError: string | null;
  readonly selectedId: string;
  /** What Apply preset would make. */
  readonly preset: PresetChoice;
  /** The active venue before the last change. */
  readonly before: VenueLayout | null;
};

export function openLayouts(
  stored: VenueLayoutCollection | undefined,
  storageError: string | null,
  { audience, stage }: DefaultOutputs,
): Layouts {
  const collection = stored ?? collectionOf(buildVenuePreset('3+2', 'main-hall', 'Main hall', audience, stage));
  const preset = detectVenuePreset(activeVenue(collection));
  return { collection, dirty: !stored, storageError, selectedId: 'audience-1', preset, before: null };
}

export function selectedScreen({ collection, selectedId }: Layouts): VenueScreen | undefined {
  const { screens } = activeVenue(collection);
  return screens.find(({ id }) => id === selectedId) ?? screens[0];
}

export const isEditable = ({ collection, storageError }: Layouts): boolean =>
  storageError === null && !activeVenue(collection).locked;

export const canUndoLayoutChange = (layouts: Layouts): boolean =>
  isEditable(layouts) && layouts.before?.id === layouts.collection.activeId;
