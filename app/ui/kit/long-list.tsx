import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import css from './list-row.module.css';
import { List } from './list-row.tsx';
import { watchScroller } from './watch-scroller.ts';

/** A `ListRow` of one line and the gap below it, in pixels. */
const ROW = 32;
/** Drawn beyond each edge, so that the wheel and the Tab key find rows there. */
const SPARE_ROWS = 8;

type LongListProps<T> = {
  readonly 'aria-label': string;
  readonly items: readonly T[];
  /** One `ListRow` with `oneLine`, and its key. */
  readonly children: (item: T) => ReactNode;
};

/** A list of thousands: it takes the room that is left, scrolls inside it, and draws only the rows in sight. */
export function LongList<T>({ items, children, ...rest }: LongListProps<T>) {
  const frame = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  const [rows, setRows] = useState(0);

  useLayoutEffect(() => {
    const element = frame.current;
    if (!element) return;
    const measure = () => {
      setTop(Math.floor(element.scrollTop / ROW));
      setRows(Math.ceil(element.clientHeight / ROW));
    };
    return watchScroller(element, measure);
  }, []);

  const first = Math.max(0, Math.min(top, items.length - rows) - SPARE_ROWS);
  return (
    <div ref={frame} className={css.long}>
      <List {...rest} style={{ height: items.length * ROW, paddingTop: first * ROW }}>
        {items.slice(first, first + rows + 2 * SPARE_ROWS).map((item) => children(item))}
      </List>
    </div>
  );
}
