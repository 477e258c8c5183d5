/*
 * Draws the venue as a plan seen from above, with one tile for each screen and guide lines during
 * a drag. Feeds are painted to pictures once each by components that render nothing; the addresses
 * collect in local state and are handed to the tiles by output id. Readiness findings reach the
 * tiles by screen index.
 */
import { Lock, MicVocal, Users } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Icon } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { paintFeedStill } from '../engine/feed-still.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { resolveScreenFeed } from '../model/screen-feed.ts';
import css from './room-plan.module.css';
import { percent, ScreenTile } from './screen-tile.tsx';
import { useFindings, useShownFeeds, useVenue } from './use-screens.ts';

/**
 * Picture addresses keyed by feed id, which is what a screen's outputId refers to.
 */
type Stills = ReadonlyMap<string, string>;

export function RoomPlan() {
  const { venues, venue, selected, editable } = useVenue();
  const { mode, numbered } = useSignal(useEngine(screensDesk).displays.state);
  // Null means no drag is under way. During one, x or y is undefined while no line holds on that
  // axis; the test is against undefined because a line at 0 must still be drawn.
  const guides = useSignal(venues.guides);
  const feeds = useShownFeeds();
  const findings = useFindings();
  const [stills, setStills] = useState<Stills>(new Map());
  // Stands in on a tile whose screen has no issue to report.
  const ready = mode === 'virtual' ? 'Virtual assignment ready' : 'Assignment ready / not verified';
  return (
    <div className={names(css.plan, guides !== null && css.dragging)}>
      <div className={css.audience}>
        <Icon of={Users} />
        Audience-facing
        {venue.locked && (
          <span className={css.locked}>
            <Icon of={Lock} />
            Locked
          </span>
        )}
      </div>
      <div className={css.stage}>
        <Icon of={MicVocal} />
        Stage-facing
      </div>
      {feeds.map(
        ({ id, visualPreview }) =>
          visualPreview &&
          venue.screens.some(({ outputId }) => outputId === id) && (
            <StillPainter key={id} feedId={id} state={visualPreview} keep={setStills} />
          ),
      )}
      {venue.screens.map((screen, index) => (
        <ScreenTile
          key={screen.id}
          screen={screen}
          number={index + 1}
          numbered={numbered && mode === 'virtual'}
          feed={resolveScreenFeed(screen, feeds)}
          still={stills.get(screen.outputId ?? '')}
          status={findings[index]?.status}
          finding={findings[index]?.issues[0] ?? ready}
          selected={screen === selected}
          editable={editable}
        />
      ))}
      {guides?.x !== undefined && <div className={css.down} style={{ left: percent(guides.x) }} />}
      {guides?.y !== undefined && <div className={css.across} style={{ top: percent(guides.y) }} />}
    </div>
  );
}

type StillPainterProps = {
  readonly feedId: string;
  readonly state: ProgramState;
  /**
   * Takes an updater, not a finished map, so that several feeds finishing together each add to the
   * latest map and none overwrites another.
   */
  readonly keep: (change: (stills: Stills) => Stills) => void;
};

/** One for each feed, not for each screen. */
function StillPainter({ feedId, state, keep }: StillPainterProps) {
  // Paints again only when the feed id or its program state changes, so moving a screen costs no
  // painting. What paintFeedStill returns becomes the effect's cleanup. The map is copied because
  // React skips a state update that returns the same object.
  useEffect(
    () => paintFeedStill(state, (address) => keep((stills) => new Map(stills).set(feedId, address))),
    [feedId, state, keep],
  );
  return null;
}
