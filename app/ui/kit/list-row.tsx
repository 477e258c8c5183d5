import type { ComponentPropsWithRef, CSSProperties, ReactNode } from 'react';
import css from './list-row.module.css';
import { names } from './names.ts';
import { Badge } from './signs.tsx';

/** Holds `ListRow`s. */
export function List(props: Omit<ComponentPropsWithRef<'ul'>, 'className'>) {
  return <ul {...props} className={css.list} />;
}

type ListRowProps = Omit<ComponentPropsWithRef<'button'>, 'className' | 'title' | 'style'> & {
  readonly title: ReactNode;
  readonly detail?: ReactNode;
  /** A short number or code before the title. */
  readonly code?: ReactNode;
  /** The type's colour, a bar at the left edge: one of the kit's tokens, as `var(--type-song)`. */
  readonly color?: string;
  readonly selected?: boolean;
  /** Whether it stands on Program or in Preview. */
  readonly onAir?: 'live' | 'ready';
  /** Quiet buttons that show while the row is under the pointer, focused or selected. */
  readonly actions?: ReactNode;
};

/** A row that is itself a button (its properties pass through), with actions of its own. */
export function ListRow({ title, detail, code, color, selected, onAir, actions, ...rest }: ListRowProps) {
  return (
    <li
      className={names(css.row, selected && css.selected, onAir && css[onAir])}
      style={color && !onAir ? ({ '--mark': color } as CSSProperties) : undefined}
    >
      <button type="button" aria-current={selected || undefined} {...rest} className={css.main}>
        {code !== undefined && <Badge>{code}</Badge>}
        <span className={css.words}>
          <span className={css.title}>{title}</span>
          {detail !== undefined && <span className={css.detail}>{detail}</span>}
        </span>
      </button>
      {actions && <div className={css.actions}>{actions}</div>}
      {onAir && <Badge tone={onAir}>{onAir === 'live' ? 'LIVE' : 'READY'}</Badge>}
    </li>
  );
}
