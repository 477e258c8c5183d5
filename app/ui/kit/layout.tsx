import type { ComponentPropsWithRef, CSSProperties, ReactNode } from 'react';
import css from './layout.module.css';
import { names } from './names.ts';

type Box = Omit<ComponentPropsWithRef<'div'>, 'className'> & {
  /** Takes the room that is left. */
  readonly grow?: boolean;
  /** Pixels between the parts; the usual distance when absent. */
  readonly gap?: number;
};

export function Row({ grow, gap, wrap, style, ...rest }: Box & { readonly wrap?: boolean }) {
  return <div {...rest} style={{ gap, ...style }} className={names(css.row, grow && css.grow, wrap && css.wrap)} />;
}

export function Column({ grow, gap, style, ...rest }: Box) {
  return <div {...rest} style={{ gap, ...style }} className={names(css.column, grow && css.grow)} />;
}

/** As many equal columns as fit, none narrower than `least` pixels. */
export function Grid({ grow, gap, least, style, ...rest }: Box & { readonly least: number }) {
  const columns = { '--least': `${least}px`, gap, ...style } as CSSProperties;
  return <div {...rest} style={columns} className={names(css.grid, grow && css.grow)} />;
}

type PanelProps = Omit<ComponentPropsWithRef<'section'>, 'className' | 'title'> & {
  readonly title: ReactNode;
  /** What kind of panel it is, where the title names its content. */
  readonly overline?: string;
  /** Stands at the right end of the heading. */
  readonly tools?: ReactNode;
};

/** A surface with a heading; its content scrolls inside it. */
export function Panel({ title, overline, tools, children, ...rest }: PanelProps) {
  return (
    <section {...rest} className={css.panel}>
      <header className={css.heading}>
        {overline && <span className={css.overline}>{overline}</span>}
        <h2 className={css.title}>{title}</h2>
        {tools}
      </header>
      <div className={css.body}>{children}</div>
    </section>
  );
}
