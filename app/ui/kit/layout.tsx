import type { ComponentPropsWithRef, CSSProperties, PointerEvent, ReactNode } from 'react';
import css from './layout.module.css';
import { names } from './names.ts';
import { Shown } from './shown.tsx';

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

type GroupProps = Omit<ComponentPropsWithRef<'fieldset'>, 'className' | 'title'> & { readonly title?: ReactNode };

/** Fields that belong together, in a box under their name. `disabled` holds for all of them. */
export function Group({ title, children, ...rest }: GroupProps) {
  return (
    <fieldset {...rest} className={css.group}>
      {title !== undefined && <legend>{title}</legend>}
      {children}
    </fieldset>
  );
}

type PanelProps = Omit<ComponentPropsWithRef<'section'>, 'className' | 'title'> & {
  readonly title: ReactNode;
  /** What kind of panel it is, where the title names its content. */
  readonly overline?: string;
  /** Stands at the right end of the heading. */
  readonly tools?: ReactNode;
  /** Only the heading shows. What was typed below it stays. */
  readonly folded?: boolean;
  /** Lies on its edge, outside what scrolls. */
  readonly edges?: ReactNode;
  /** Given when the heading is a grip to move it by. */
  readonly onGrab?: (press: PointerEvent<HTMLElement>) => void;
};

/** A surface with a heading; its content scrolls inside it. */
export function Panel({ title, overline, tools, folded, edges, onGrab, children, ...rest }: PanelProps) {
  return (
    <section {...rest} className={names(css.panel, folded && css.folded)}>
      <header className={names(css.heading, onGrab && css.grip)} onPointerDown={onGrab}>
        <div className={css.names}>
          {overline && <span className={css.overline}>{overline}</span>}
          <h2 className={css.title}>{title}</h2>
        </div>
        {tools}
      </header>
      <Shown when={!folded}>
        <div className={css.body}>{children}</div>
      </Shown>
      {edges}
    </section>
  );
}
