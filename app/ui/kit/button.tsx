import type { ComponentPropsWithRef } from 'react';
import css from './button.module.css';
import { names } from './names.ts';
import signs from './signs.module.css';

export type ButtonProps = Omit<ComponentPropsWithRef<'button'>, 'className'> & {
  /**
   * `take`: the one filled red button of a window. `air`: also reaches the audience (go live, record); filled while pressed.
   * `primary`: blue, the main action of a form. `warn`: confirms a loss. `mute`: while pressed, it keeps something from
   * the audience. `quiet`: no edge until the pointer comes.
   */
  readonly tone?: 'plain' | 'quiet' | 'primary' | 'take' | 'air' | 'warn' | 'mute';
  /** `large` is for what is hit in a hurry. */
  readonly size?: 'small' | 'large';
  /** A square button that holds only an icon; it needs an `aria-label`. */
  readonly icon?: boolean;
  /** Absent: not a toggle. */
  readonly pressed?: boolean;
  /** What it started still runs: it turns, keeps focus and place, and can't be pressed. */
  readonly busy?: boolean;
};

export function Button(props: ButtonProps) {
  const { tone = 'plain', size = 'small', icon, pressed, busy, type = 'button', onClick, children, ...rest } = props;
  return (
    <button
      {...rest}
      type={type}
      aria-pressed={pressed}
      aria-busy={busy || undefined}
      className={names(css.button, tone !== 'plain' && css[tone], size === 'large' && css.large, icon && css.icon)}
      onClick={busy ? (event) => event.preventDefault() : onClick}
    >
      {children}
      {busy && <span className={names(signs.turning, css.turning)} />}
    </button>
  );
}

/** A page that opens in a window of its own, among quiet buttons. */
export function LinkButton(link: Pick<ComponentPropsWithRef<'a'>, 'href' | 'download' | 'title' | 'children'>) {
  return <a {...link} target="_blank" rel="noreferrer" className={names(css.button, css.quiet)} />;
}
