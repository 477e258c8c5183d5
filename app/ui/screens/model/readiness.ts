/*
 * Judges each screen of a venue by its own feed and display against the lists of those that exist.
 * The venue and both lists are checked first, and a bad entry refuses the whole call, so no screen
 * gets a verdict from an ambiguous list. `withOwnPicture` works on a finished verdict and is for
 * the caller to apply.
 */
import { Refusal } from '../../../shared/refusal.ts';
import { OWN_PICTURE } from '../../outputs/model/channels.ts';
import { isDisplaySide, MOST_DISPLAYS, type ScreenDisplay } from './screen-display.ts';
import { areDistinct, isVenueId, isVenueName, type VenueLayout, type VenueScreen } from './venue.ts';
import { soundVenue } from './venue-edits.ts';

export type ScreenReadiness = {
  readonly screenId: string;
  readonly status: 'blocked' | 'unassigned' | 'not-checked' | 'ready-to-open';
  readonly issues: readonly string[];
};

const areIds = (ids: readonly string[], most: number): boolean =>
  ids.length <= most && ids.every(isVenueId) && areDistinct(ids);

const isSound = ({ name, width, height }: ScreenDisplay): boolean =>
  isVenueName(name) && isDisplaySide(width) && isDisplaySide(height);

/** What each screen lacks before it can be opened. No `displays`: they haven't been detected. */
export function screenReadiness(
  venue: VenueLayout,
  outputIds: readonly string[],
  displays: readonly ScreenDisplay[] | null,
): readonly ScreenReadiness[] {
  const { screens } = soundVenue(venue);
  const displayIds = displays?.map(({ id }) => id);
  // With `displays` null, `every` gives undefined, not false, so undetected displays pass here; an
  // empty list passes too, and then every assigned display is missing.
  if (!areIds(outputIds, 256) || !areIds(displayIds ?? [], MOST_DISPLAYS) || displays?.every(isSound) === false) {
    throw new Refusal('Invalid or ambiguous screen catalog');
  }
  return screens.map((screen) => readinessOf(screen, outputIds, displayIds));
}

function readinessOf(
  { id, outputId, displayId }: VenueScreen,
  outputIds: readonly string[],
  displayIds: readonly string[] | undefined,
): ScreenReadiness {
  const outputIsGone = outputId !== null && !outputIds.includes(outputId);
  // The comparison with false matters: without a list the answer is undefined, and an assigned
  // display isn't called missing.
  const displayIsGone = displayId !== null && displayIds?.includes(displayId) === false;
  // The issues are gathered apart from the status, so one screen can have several. With no feed
  // chosen and a vanished display it is blocked, yet is also told to choose a feed.
  const issues = [
    outputIsGone && 'Assigned output feed is missing',
    outputId === null && 'Choose an output feed',
    displayIsGone && 'Assigned display is missing; reconnect or reassign it',
    displayId === null && 'Choose a display',
    !displayIds && 'Displays not checked; detection requires permission',
  ].filter((issue) => issue !== false);
  // The order ranks the states: something missing outweighs something not chosen, and only a
  // screen with both assigned gets as far as asking whether displays were detected.
  if (outputIsGone || displayIsGone) return { screenId: id, status: 'blocked', issues };
  if (outputId === null || displayId === null) return { screenId: id, status: 'unassigned', issues };
  return { screenId: id, status: displayIds ? 'ready-to-open' : 'not-checked', issues };
}

/** For a screen whose feed doesn't follow Program. If it is ready but for this, it would be noticed only at the first TAKE. */
export function withOwnPicture(readiness: ScreenReadiness): ScreenReadiness {
  const { status, issues } = readiness;
  // Issues that already block stay in front; ahead of mere omissions, this one leads.
  const inOrder = status === 'blocked' ? [...issues, OWN_PICTURE] : [OWN_PICTURE, ...issues];
  return { ...readiness, status: 'blocked', issues: inOrder };
}
