import { type KeyboardEvent, useState } from 'react';
import css from './field.module.css';
import { type FieldProps, LabelAbove } from './field.tsx';
import { names } from './names.ts';

type NumberFieldProps = Omit<FieldProps<'input'>, 'value' | 'defaultValue' | 'onChange'> & {
  readonly value: number;
  /** Hears a number within `min` and `max`, and only when it is another one. */
  readonly onValue: (value: number) => void;
};

/**
 * What is typed applies on Enter or on leaving the field, and Escape puts the old number back: a half-typed number
 * never reaches the audience. Arrows, the wheel of a mouse and a MIDI fader apply at once.
 */
export function NumberField({ label, size, style, value, onValue, onBlur, onKeyDown, ...rest }: NumberFieldProps) {
  const [typed, setTyped] = useState<string>();
  const apply = (text: string | undefined) => {
    setTyped(undefined);
    if (text === undefined || text.trim() === '') return;
    const least = Number(rest.min ?? Number.NEGATIVE_INFINITY);
    const most = Number(rest.max ?? Number.POSITIVE_INFINITY);
    const next = Math.min(most, Math.max(least, Number(text)));
    if (Number.isFinite(next) && next !== value) onValue(next);
  };
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    if (event.key === 'Enter') apply(typed);
    if (event.key === 'Escape' && typed !== undefined) {
      event.stopPropagation();
      setTyped(undefined);
    }
  };
  const input = (
    <input
      {...rest}
      type="number"
      value={typed ?? value}
      style={label === undefined ? style : undefined}
      className={names(css.control, size === 'large' && css.large)}
      onChange={({ target, nativeEvent }) =>
        'inputType' in nativeEvent ? setTyped(target.value) : apply(target.value)
      }
      onBlur={(event) => {
        apply(typed);
        onBlur?.(event);
      }}
      onKeyDown={press}
    />
  );
  if (label === undefined) return input;
  return (
    <LabelAbove label={label} style={style}>
      {input}
    </LabelAbove>
  );
}
