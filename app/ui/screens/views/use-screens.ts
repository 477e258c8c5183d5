import { useMemo } from 'react';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { displaysOf } from '../engine/displays.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { isEditable, selectedScreen } from '../model/layouts.ts';
import { screenReadiness, withOwnPicture } from '../model/readiness.ts';
import {
  rehearsalCues,
  rehearsalFeeds,
  rehearsed,
  resolveScreenFeed,
  type ScreenFeed,
  screenFeeds,
} from '../model/screen-feed.ts';
import { activeVenue, isVenueId } from '../model/venue.ts';

export function useVenue() {
  const { venues } = useEngine(screensDesk);
  const layouts = useSignal(venues.layouts);
  const venue = activeVenue(layouts.collection);
  return { venues, layouts, venue, selected: selectedScreen(layouts), editable: isEditable(layouts) };
}

/** What the screens show: the outputs as they are, or the rehearsed cue. */
export function useShownFeeds(): readonly ScreenFeed[] {
  const { rehearsal } = useEngine(screensDesk);
  const rehearsing = useSignal(rehearsal.rehearsing);
  const cueId = useSignal(rehearsal.cueId);
  const feeds = useSelected(screenFeeds);
  const cues = useSelected(rehearsalCues);
  return useMemo(
    () => (rehearsing ? rehearsalFeeds(feeds, rehearsed(cues, cueId)) : feeds),
    [rehearsing, feeds, cues, cueId],
  );
}

/** In the order of the venue's screens. */
export function useReadiness() {
  const { venue } = useVenue();
  const displays = displaysOf(useSignal(useEngine(screensDesk).displays.state));
  const channels = useSelected((state) => state.outputs.channels);
  return useMemo(() => {
    // A project file may bring channels whose ids no screen can hold.
    const outputIds = new Set(channels.map(({ id }) => id).filter(isVenueId));
    return screenReadiness(venue, [...outputIds], displays);
  }, [venue, channels, displays]);
}

/** What each screen lacks, the most important first: that stands on its tile, the rest below the plan. */
export function useFindings() {
  const { venue } = useVenue();
  const feeds = useShownFeeds();
  return useReadiness().map((readiness, index) => {
    const screen = venue.screens[index];
    const feed = screen && resolveScreenFeed(screen, feeds);
    return feed?.keepsOwnPicture ? withOwnPicture(readiness) : readiness;
  });
}
