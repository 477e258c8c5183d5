import type { ComponentProps, ReactNode } from 'react';
import { names } from './names.ts';
import css from './time-ruler.module.css';

type TimeMarkProps = {
  /** From the ruler's left end: pixels, or a share such as `25%`. */
  readonly at: number | string;
  /** The mark at the very end, whose words would run out of the ruler. */
  readonly last?: boolean;
  readonly children?: ReactNode;
};

/** A tick on a time ruler, with its time or bar beside it. The ruler is whatever positioned strip holds it. */
export function TimeMark({ at, last, children }: TimeMarkProps) {
  return (
    <span className={names(css.mark, last && css.last)} style={{ left: at }}>
      {children}
    </span>
  );
}

type PlayheadProps = Omit<ComponentProps<'div'>, 'className' | 'children'> & { readonly recording?: boolean };

/** Where time stands, on the ruler and over the lanes. Moved by its `translate`, which lays nothing out. */
export function Playhead({ recording, ...rest }: PlayheadProps) {
  return <div {...rest} className={names(css.playhead, recording && css.recording)} />;
}
