import type { ComponentPropsWithRef, CSSProperties, MouseEventHandler, ReactNode } from 'react';
import css from './list-row.module.css';
import { names } from './names.ts';
import { Badge } from './signs.tsx';
import { tellCutWords } from './tell-cut-words.ts';

/** Holds `ListRow`s. */
export function List(props: Omit<ComponentPropsWithRef<'ul'>, 'className'>) {
  return <ul {...props} className={css.list} />;
}

type ListRowProps = Omit<
  ComponentPropsWithRef<'button'>,
  'className' | 'title' | 'style' | 'children' | 'onContextMenu'
> & {
  /** Anywhere on the row. */
  readonly onContextMenu?: MouseEventHandler;
  readonly title: ReactNode;
  readonly detail?: ReactNode;
  /** A short code before the title. */
  readonly code?: ReactNode;
  /** The colour of the row's type, for the bar at its left edge. What is on air or next shows that instead. */
  readonly color?: string;
  readonly selected?: boolean;
  /** A `CheckBox` before the title, where several rows can be selected. */
  readonly check?: ReactNode;
  /** Whether it stands on Program, in Preview or on both. */
  readonly onAir?: 'live' | 'ready' | 'both';
  /** Quiet buttons that show while the row is under the pointer, focused or selected. */
  readonly actions?: ReactNode;
  /** For a title that is read in a hurry: nothing ever takes its room. Needs `code` and `detail`; holds three actions. */
  readonly wholeTitle?: boolean;
  /** Title and detail share one line, for lists that are searched by eye. */
  readonly oneLine?: boolean;
  /** A number at the right end. */
  readonly reading?: ReactNode;
};

/** A row is a button, to which its other properties go, with actions of its own beside it. */
export function ListRow(props: ListRowProps) {
  const {
    title,
    detail,
    code,
    color,
    selected,
    onAir,
    actions,
    check,
    reading,
    wholeTitle,
    oneLine,
    onContextMenu,
    ...rest
  } = props;
  const mark = color && !onAir ? ({ '--mark': color } as CSSProperties) : undefined;
  const edge = onAir === 'both' ? 'live' : onAir;
  return (
    <li
      className={names(
        css.row,
        selected && css.selected,
        edge && css[edge],
        wholeTitle && css.wholeTitle,
        oneLine && css.oneLine,
      )}
      style={mark}
      onContextMenu={onContextMenu}
    >
      {check && <span className={css.check}>{check}</span>}
      <button type="button" aria-current={selected || undefined} {...rest} className={css.main}>
        {code !== undefined && (
          <span className={css.code}>
            <Badge>{code}</Badge>
          </span>
        )}
        <span className={css.words}>
          <span className={css.title} onPointerEnter={tellCutWords}>
            {title}
          </span>
          {detail !== undefined && (
            <span className={css.detail} onPointerEnter={tellCutWords}>
              {detail}
            </span>
          )}
        </span>
        {/* Inside the button: a badge that comes with the first click must not push an action under the second. */}
        {onAir && (
          <span className={css.air}>
            {onAir !== 'ready' && <Badge tone="live">LIVE</Badge>}
            {onAir !== 'live' && <Badge tone="ready">READY</Badge>}
          </span>
        )}
      </button>
      {actions && <div className={css.actions}>{actions}</div>}
      {reading !== undefined && <span className={css.reading}>{reading}</span>}
    </li>
  );
}
