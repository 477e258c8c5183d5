/*
 * Renders what a screen's output would look like, and the confidence widgets of a stage screen.
 * Both previews check for a missing or blacked-out feed before they draw content. While the
 * widgets are mounted, a timer keeps their time of day fresh and sends ticks to the rehearsal
 * clock that is shared with the countdown buttons.
 */
import { memo, useEffect, useState } from 'react';
import { AssignedOutputPreview, ScaledFeedFrame } from '../../program/views/feed-preview.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { countdownLabel } from '../model/preview-clock.ts';
import type { ScreenFeed } from '../model/screen-feed.ts';
import { defaultStageWidgets, type StageWidgets, type VenueScreen } from '../model/venue.ts';
import css from './screen-previews.module.css';

type PreviewProps = { readonly screen: VenueScreen; readonly feed: ScreenFeed | undefined };

/**
 * Four ticks a second, so a displayed second is at most about a quarter of a second late.
 */
const TICK_MS = 250;

const timeOfDay = (): string =>
  new Date().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit', second: '2-digit' });

export function ScreenOutputPreview({ screen, feed }: PreviewProps) {
  return (
    <figure className={css.preview}>
      <div className={css.screen}>
        <FeedPicture feed={feed} />
      </div>
      <figcaption>{screen.name} / Output preview</figcaption>
    </figure>
  );
}

/** Stays as it is while its screen is dragged. */
const FeedPicture = memo(function FeedPicture({ feed }: Pick<PreviewProps, 'feed'>) {
  // The order of these checks decides what wins: blackout covers everything else, a visual preview
  // comes before the words, and the title is the last resort for a feed that is neither
  // unsupported nor clean.
  if (!feed) return 'No output assigned';
  if (feed.blackout) return 'Blackout';
  if (feed.visualPreview) {
    return (
      <ScaledFeedFrame>
        <AssignedOutputPreview state={feed.visualPreview} />
      </ScaledFeedFrame>
    );
  }
  if (feed.unsupported) return 'This composition cannot yet be previewed here';
  return feed.clean ? 'Background-only feed' : feed.title;
});

export function StageConfidencePreview({ screen, feed }: PreviewProps) {
  // Either words to show in place of the widgets or a falsy value, which lets the widgets through.
  // Blackout is asked first, so a feed that is both blacked out and clean reads "Blackout".
  const instead = feed?.blackout ? 'Blackout' : feed?.clean && 'Background-only feed';
  return (
    <figure className={css.preview}>
      <div className={css.screen}>
        {feed
          ? instead || <Widgets widgets={screen.stageWidgets ?? defaultStageWidgets} feed={feed} />
          : 'No assigned content'}
      </div>
      <figcaption>Confidence widgets / preview only</figcaption>
    </figure>
  );
}

function Widgets({ widgets, feed }: { readonly widgets: StageWidgets; readonly feed: ScreenFeed }) {
  const { rehearsal } = useEngine(screensDesk);
  // The countdown is worked out from the shared elapsed time and this screen's own
  // countdownSeconds, so screens with different lengths run off one clock.
  const { elapsed } = useSignal(rehearsal.clock);
  const [time, setTime] = useState(timeOfDay);
  useEffect(() => {
    const tick = (): void => {
      setTime(timeOfDay());
      rehearsal.runClock('tick');
    };
    // Ticks once at once; otherwise the first refresh would wait for the interval.
    tick();
    const ticking = setInterval(tick, TICK_MS);
    // Stops the interval on unmount, so that a replaced preview does not go on ticking the shared
    // clock.
    return () => clearInterval(ticking);
  }, [rehearsal]);
  return (
    <div className={css.widgets}>
      <div className={css.times}>
        {widgets.clock && <time>{time}</time>}
        {widgets.countdown && <span role="timer">{countdownLabel(widgets.countdownSeconds, elapsed).label}</span>}
      </div>
      <div>
        {widgets.currentNext && (
          <>
            <p className={css.current}>{feed.title || 'No assigned content'}</p>
            <p>Next: {feed.nextTitle || 'No next cue'}</p>
          </>
        )}
      </div>
      <p className={css.message}>{widgets.message}</p>
    </div>
  );
}
