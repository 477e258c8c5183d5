import type { ComponentPropsWithRef } from 'react';
import css from './button.module.css';
import { names } from './names.ts';

export type ButtonProps = Omit<ComponentPropsWithRef<'button'>, 'className'> & {
  /**
   * `take`: the one filled red button of a window. `primary`: blue, the main action of a form. `warn`: confirms a loss.
   * `mute`: while pressed, it keeps something from the audience. `quiet`: no edge until the pointer comes.
   */
  readonly tone?: 'plain' | 'quiet' | 'primary' | 'take' | 'warn' | 'mute';
  /** `large` is for what is hit in a hurry. */
  readonly size?: 'small' | 'large';
  /** A square button that holds only an icon; it needs an `aria-label`. */
  readonly icon?: boolean;
  /** Absent: not a toggle. */
  readonly pressed?: boolean;
};

export function Button({ tone = 'plain', size = 'small', icon, pressed, type = 'button', ...rest }: ButtonProps) {
  const className = names(css.button, tone !== 'plain' && css[tone], size === 'large' && css.large, icon && css.icon);
  return <button {...rest} type={type} aria-pressed={pressed} className={className} />;
}
