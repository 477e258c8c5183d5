/*
 * Holds the operator's changes to the venues as functions from the old `Layouts` to the new. They
 * change nothing in place. Edits of the active venue go through `withVenue`, which checks the
 * result and remembers the venue as it was; changes of the collection itself go straight to
 * `withCollection`, which marks it unsaved and detects the preset anew. Undo reaches back one
 * step, through `before`.
 */
import { sameContent } from '../../../shared/keep.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { canUndoLayoutChange, type Layouts } from '../model/layouts.ts';
import { buildVenuePreset, type DefaultOutputs, detectVenuePreset, rowOf } from '../model/presets.ts';
import { virtualDisplays } from '../model/screen-display.ts';
import {
  activeVenue,
  type Facing,
  isVenueLayout,
  MOST_VENUES,
  type VenueLayout,
  type VenueLayoutCollection,
} from '../model/venue.ts';
import { addVenueScreen, editVenueScreen, removeVenueScreen, type ScreenPatch } from '../model/venue-edits.ts';

export type EditSetting = { readonly outputs: DefaultOutputs; newId(): string };

/** What an operator does to the venues, as a step from the old ones to the new. Throws a `Refusal` where it can't be. */
export type LayoutEdit<A extends readonly unknown[] = []> = (
  layouts: Layouts,
  setting: EditSetting,
  ...args: A
) => Layouts;

/**
 * The collection must contain its active venue, or `activeVenue` throws. `before` and the
 * selection stay as they are, so callers reset them where needed.
 */
export const withCollection = (layouts: Layouts, collection: VenueLayoutCollection): Layouts => ({
  ...layouts,
  collection,
  preset: detectVenuePreset(activeVenue(collection)),
  dirty: true,
});

/** Every change of the active venue ends here. */
export function withVenue(layouts: Layouts, change: (venue: VenueLayout) => VenueLayout): Layouts {
  const before = activeVenue(layouts.collection);
  const venue = change(before);
  if (!isVenueLayout(venue)) throw new Refusal('Invalid screen layout; changes were not applied');
  // A change that alters nothing returns the same object: the layouts aren't marked as unsaved,
  // and the last undo step isn't overwritten.
  if (sameContent(before, venue)) return layouts;
  // The venue is replaced by identity, so its place in the list stays the same and the other
  // venues are carried over untouched.
  const venues = layouts.collection.venues.map((other) => (other === before ? venue : other));
  return { ...withCollection(layouts, { ...layouts.collection, venues }), before };
}

export const chooseVenue: LayoutEdit<[id: string]> = (layouts, _, activeId) => ({
  ...withCollection(layouts, { ...layouts.collection, activeId }),
  selectedId: '',
});

export const addVenue: LayoutEdit = (layouts, { outputs, newId }) => {
  const { venues } = layouts.collection;
  // With 12 venues the layouts come back unchanged, without a refusal.
  if (venues.length >= MOST_VENUES) return layouts;
  const venue = buildVenuePreset('single', newId(), `Venue ${venues.length + 1}`, outputs.audience, outputs.stage);
  return { ...withCollection(layouts, { version: 1, activeId: venue.id, venues: [...venues, venue] }), selectedId: '' };
};

export const renameVenue: LayoutEdit<[name: string]> = (layouts, _, name) =>
  withVenue(layouts, (venue) => ({ ...venue, name }));

/** No change of the layout: undoing the last one must not lock the venue again. */
export const lockVenue: LayoutEdit<[locked: boolean]> = (layouts, _, locked) => ({
  ...withVenue(layouts, (venue) => ({ ...venue, locked })),
  before: layouts.before,
});

export const applyPreset: LayoutEdit = (layouts, { outputs }) => {
  const { preset } = layouts;
  // Custom only says that the venue matches no preset, so there is nothing to build.
  if (preset === 'custom') return layouts;
  // Id and name are kept, while the screens are made anew. Their old ids may be gone, which is why
  // the selection is cleared.
  const build = ({ id, name }: VenueLayout) => buildVenuePreset(preset, id, name, outputs.audience, outputs.stage);
  return { ...withVenue(layouts, build), selectedId: '' };
};

export const editScreen: LayoutEdit<[id: string, patch: ScreenPatch]> = (layouts, _, id, patch) =>
  withVenue(layouts, (venue) => editVenueScreen(venue, id, patch));

export const addScreen: LayoutEdit<[facing: Facing]> = (layouts, { outputs, newId }, facing) => {
  const name = facing === 'stage' ? 'New Stage Screen' : 'New Audience Screen';
  // The new screen starts halfway across, in the row for its facing, with the default output for
  // that facing and no display. Its id is made before the edit, so that the same id can be
  // selected afterwards.
  const screen = { id: newId(), name, x: 0.5, y: rowOf[facing], facing, outputId: outputs[facing], displayId: null };
  return { ...withVenue(layouts, (venue) => addVenueScreen(venue, screen)), selectedId: screen.id };
};

export const removeScreen: LayoutEdit<[id: string]> = (layouts, _, id) => ({
  ...withVenue(layouts, (venue) => removeVenueScreen(venue, id)),
  selectedId: '',
});

export const undoLayoutChange: LayoutEdit = (layouts) => {
  const { before } = layouts;
  if (!before || !canUndoLayoutChange(layouts)) return layouts;
  // `withVenue` would store the venue being undone as the next step back. Setting `before` to null
  // after it prevents that, so a second undo does nothing instead of redoing.
  return { ...withVenue(layouts, () => before), selectedId: '', before: null };
};

/**
 * Displays are handed out in screen order and replace earlier assignments. Screens beyond the last
 * virtual display get null, as two screens may not share one.
 */
export const assignVirtualDisplays: LayoutEdit = (layouts) =>
  withVenue(layouts, (venue) => ({
    ...venue,
    screens: venue.screens.map((screen, index) => ({ ...screen, displayId: virtualDisplays[index]?.id ?? null })),
  }));

/**
 * The undo step belonged to the venues that are being replaced, so it is dropped. The import
 * counts as unsaved until it is stored.
 */
export const importLayouts: LayoutEdit<[collection: VenueLayoutCollection]> = (layouts, _, collection) => ({
  ...withCollection(layouts, collection),
  selectedId: '',
  before: null,
});
