/*
 * Changes the screens of one venue and hands back a new venue, leaving the old one as it was. Each
 * edit first asks `mayChange` about the lock and, where a screen is named, whether it exists.
 * Edits that bring in new values then pass the result through `soundVenue`, so callers get either
 * a valid venue or a `Refusal`.
 */
import { Refusal } from '../../../shared/refusal.ts';
import { isVenueLayout, type VenueLayout, type VenueScreen, validateVenueLayout } from './venue.ts';

export type ScreenPatch = Partial<Omit<VenueScreen, 'id'>>;

/**
 * The id is left out on purpose: other code finds screens by it. The list is tested at run time
 * too, as a patch may carry more than its type admits.
 */
const editable = ['name', 'x', 'y', 'width', 'height', 'facing', 'outputId', 'displayId', 'stageWidgets'];

/** The venue itself, or a refusal that names all its problems. */
export function soundVenue(venue: VenueLayout): VenueLayout {
  const problems = validateVenueLayout(venue);
  if (problems.length > 0) throw new Refusal(problems.join('; '));
  return venue;
}

/**
 * Without a `screenId`, as when a screen is added, only the lock is tested.
 */
function mayChange({ locked, screens }: VenueLayout, screenId?: string): void {
  if (locked) throw new Refusal('Screen layout is locked');
  if (screenId !== undefined && !screens.some(({ id }) => id === screenId)) throw new Refusal('Screen is missing');
}

export function editVenueScreen(venue: VenueLayout, screenId: string, patch: ScreenPatch): VenueLayout {
  mayChange(soundVenue(venue), screenId);
  if (!Object.keys(patch).every((name) => editable.includes(name))) throw new Refusal('Invalid screen edit');
  const screens = venue.screens.map((screen) => (screen.id === screenId ? { ...screen, ...patch } : screen));
  // The whole venue is checked again, because a patch that is fine by itself can still clash with
  // another screen, for instance by taking its display.
  return soundVenue({ ...venue, screens });
}

export function addVenueScreen(venue: VenueLayout, screen: VenueScreen): VenueLayout {
  mayChange(venue);
  return soundVenue({ ...venue, screens: [...venue.screens, screen] });
}

export function removeVenueScreen(venue: VenueLayout, screenId: string): VenueLayout {
  if (!isVenueLayout(venue)) throw new Refusal('Invalid venue layout');
  mayChange(venue, screenId);
  // The validator accepts a venue with no screens, so the minimum of one has to be held here. The
  // result needs no second check: taking a screen away can't create a duplicate.
  if (venue.screens.length === 1) throw new Refusal('Keep at least one screen in the venue');
  return { ...venue, screens: venue.screens.filter(({ id }) => id !== screenId) };
}
