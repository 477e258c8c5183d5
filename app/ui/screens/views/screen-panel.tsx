/*
 * Puts together the side panel for the selected screen: its output preview and editor first, then
 * the parts that suit its facing and feed. The feed is resolved once from the screen and the shown
 * feeds and passed down, so the previews agree. Without a selected screen there is an empty state
 * instead.
 */
import { EmptyState, Panel } from '../../kit/index.ts';
import { MutedMediaPreview, StaticCompositionPreview } from '../../program/views/feed-preview.tsx';
import { resolveScreenFeed } from '../model/screen-feed.ts';
import type { VenueScreen } from '../model/venue.ts';
import { ScreenEditor, StageWidgetsEditor } from './screen-editor.tsx';
import { ScreenOutputPreview, StageConfidencePreview } from './screen-previews.tsx';
import css from './screens-workspace.module.css';
import { useShownFeeds, useVenue } from './use-screens.ts';

/** The chosen screen: what it shows, and all that can be set of it. */
export function ScreenPanel() {
  const { selected } = useVenue();
  return (
    <Panel title={selected?.name ?? 'No screen selected'}>
      {selected ? (
        <Screen screen={selected} />
      ) : (
        <EmptyState title="This venue has no screens">Add one, or apply a preset.</EmptyState>
      )}
    </Panel>
  );
}

/**
 * The editor is keyed by screen id, so choosing another screen mounts fresh fields and no
 * half-typed value carries over to it. The media preview is keyed by its source for the same
 * reason.
 */
function Screen({ screen }: { readonly screen: VenueScreen }) {
  const feed = resolveScreenFeed(screen, useShownFeeds());
  // A blacked-out feed counts as showing nothing for the composition and media parts. The output
  // and confidence previews still get the feed itself, because they have to say "Blackout".
  const shown = feed?.blackout ? undefined : feed;
  return (
    <>
      <ScreenOutputPreview screen={screen} feed={feed} />
      <ScreenEditor key={screen.id} screen={screen} />
      {screen.facing === 'stage' && (
        <>
          <h3 className={css.part}>Stage widgets</h3>
          <StageConfidencePreview screen={screen} feed={feed} />
          <StageWidgetsEditor screen={screen} />
        </>
      )}
      {screen.facing === 'audience' && shown?.staticComposition && !shown.clean && (
        <>
          <h3 className={css.part}>Static composition</h3>
          <StaticCompositionPreview cue={shown.staticComposition} />
        </>
      )}
      {shown?.media && (
        <>
          <h3 className={css.part}>Media inspection</h3>
          <MutedMediaPreview key={shown.media.source} media={shown.media} />
          <p className={css.note}>
            Muted source preview / independent playback. Composition effects and stage widgets are not sent by this
            preview.
          </p>
        </>
      )}
    </>
  );
}
