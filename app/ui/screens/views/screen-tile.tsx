/*
 * Draws one screen of the plan as a button that can be selected, dragged and moved by keys, with
 * resize handles around it when editing is allowed. Position and size come from the normalised
 * box, and every pointer and key action goes to screenGestureProps, with 'move' for the face and
 * the handle's name for a handle. The picture inside is chosen from the feed's state, and the
 * finding below it from the screen's readiness.
 */
import { CircleCheck, CircleDashed, TriangleAlert } from 'lucide-react';
import { memo } from 'react';
import { Icon } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { compositionPreviewNote } from '../../program/model/feed-preview.ts';
import { SourceThumbnail } from '../../program/views/feed-preview.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import type { ScreenReadiness } from '../model/readiness.ts';
import { normalizeScreenBox, resizeHandles } from '../model/screen-box.ts';
import type { ScreenFeed } from '../model/screen-feed.ts';
import type { VenueScreen } from '../model/venue.ts';
import { screenGestureProps } from './screen-gesture.ts';
import css from './screen-tile.module.css';

type ScreenTileProps = {
  readonly screen: VenueScreen;
  readonly number: number;
  /** Shows its number in place of its picture. */
  readonly numbered: boolean;
  /**
   * Undefined when no feed resolves for the screen; the tile then asks for one.
   */
  readonly feed: ScreenFeed | undefined;
  /** The address of the feed's picture, once it is painted. */
  readonly still: string | undefined;
  /**
   * Undefined if there is no finding at this screen's index. The icon is then the dashed circle,
   * as for any status other than blocked or ready-to-open.
   */
  readonly status: ScreenReadiness['status'] | undefined;
  readonly finding: string;
  readonly selected: boolean;
  readonly editable: boolean;
};

/**
 * Turns a fraction of the plan into a CSS length: 0.375 gives "37.5%". The guide lines use it too,
 * so they meet the tiles exactly.
 */
export const percent = (fraction: number): string => `${fraction * 100}%`;

/**
 * Memoised, so a tile whose props are all unchanged is skipped when the plan renders again, as it
 * does when guides move. New objects or callbacks made on each render of the plan would undo that.
 */
export const ScreenTile = memo(function ScreenTile(props: ScreenTileProps) {
  const { screen, number, numbered, feed, still, status, finding, selected, editable } = props;
  const { venues } = useEngine(screensDesk);
  // x and y are the middle of the screen, while CSS wants its top left corner, hence the half
  // sizes taken off below. With x 0.5 and width 0.25 the tile starts at 0.375, or 37.5%.
  const { x, y, width, height } = normalizeScreenBox(screen);
  const source = feed ? `${feed.label} / ${feed.treatment}` : 'Choose a feed';
  return (
    <div
      className={names(css.tile, selected && css.selected, editable && css.editable)}
      style={{
        left: percent(x - width / 2),
        top: percent(y - height / 2),
        width: percent(width),
        height: percent(height),
      }}
    >
      <button
        type="button"
        className={css.face}
        aria-label={screen.name}
        aria-pressed={selected}
        title={`${source}\n${finding}`}
        {...screenGestureProps(venues, screen, 'move', editable)}
      >
        <span className={css.name}>
          <span className={css.number}>{number}</span>
          {screen.name}
        </span>
        <span className={css.picture}>
          {numbered ? <span className={css.identity}>{number}</span> : <Thumbnail feed={feed} still={still} />}
        </span>
        <span className={css.source}>{source}</span>
        <span
          className={names(css.finding, status === 'blocked' && css.blocked, status === 'ready-to-open' && css.ready)}
        >
          <Icon of={status === 'ready-to-open' ? CircleCheck : status === 'blocked' ? TriangleAlert : CircleDashed} />
          <span>{finding}</span>
        </span>
      </button>
      {editable &&
        resizeHandles.map((handle) => (
          <button
            key={handle}
            type="button"
            className={css.handle}
            data-handle={handle}
            aria-label={`Resize ${screen.name} ${handle}`}
            tabIndex={selected ? 0 : -1}
            {...screenGestureProps(venues, screen, handle, editable)}
          />
        ))}
    </div>
  );
});

/**
 * The first match wins, so the order matters: blackout hides even a picture that is already
 * painted. A feed with a visual preview shows nothing until its still arrives. The image is not
 * draggable, since the browser's own image drag would break into the gesture on the tile.
 */
function Thumbnail({ feed, still }: Pick<ScreenTileProps, 'feed' | 'still'>) {
  if (!feed) return 'No output assigned';
  if (feed.blackout) return 'Blackout';
  if (feed.visualPreview) return still && <img src={still} alt="Assigned output preview" draggable={false} />;
  if (feed.unsupported) {
    return <Words title={feed.title} text={compositionPreviewNote(feed.clean, feed.staticComposition !== undefined)} />;
  }
  // Keyed by source, so other media gets a new thumbnail and not the old one's state.
  if (feed.media) return <SourceThumbnail key={feed.media.source} media={feed.media} />;
  return feed.clean ? 'Background-only feed' : <Words title={feed.title} text={feed.content} />;
}

function Words({ title, text }: { readonly title: string; readonly text: string }) {
  return (
    <span className={css.words}>
      <b>{title}</b>
      {text}
    </span>
  );
}
