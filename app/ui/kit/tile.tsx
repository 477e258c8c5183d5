/*
 * Draws one button that tells by `aria-pressed` whether it is chosen, and hands the remaining
 * button properties on to the element.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { tellCutWords } from './tell-cut-words.ts';
import css from './tile.module.css';

type TileProps = Omit<ComponentPropsWithRef<'button'>, 'className' | 'title' | 'children'> & {
  readonly title: ReactNode;
  readonly detail?: ReactNode;
  /** Fills the upper part. */
  readonly picture?: ReactNode;
  /**
   * Left out, no `aria-pressed` is written, and the button is a plain one instead of a toggle that
   * is off.
   */
  readonly chosen?: boolean;
};

/** One of several pictures or places to choose from, in a `Grid`. */
export function Tile({ title, detail, picture, chosen, ...rest }: TileProps) {
  return (
    <button type="button" {...rest} aria-pressed={chosen} className={css.tile}>
      {picture && <span className={css.picture}>{picture}</span>}
      <span className={css.words}>
        <span className={css.title} onPointerEnter={tellCutWords}>
          {title}
        </span>
        {detail !== undefined && <span className={css.detail}>{detail}</span>}
      </span>
    </button>
  );
}
