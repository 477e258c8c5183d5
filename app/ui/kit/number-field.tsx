import { type KeyboardEvent, useState, type WheelEvent } from 'react';
import { controlClass, FieldBox, type FieldProps } from './field.tsx';

type NumberFieldProps = Omit<FieldProps<'input'>, 'value' | 'defaultValue' | 'onChange'> & {
  /** `null`: the field is empty. */
  readonly value: number | null;
  /** Hears a number within `min` and `max`, and only when it is another one. */
  readonly onValue: (value: number) => void;
  /** For a field that may be left empty. Without it, the old number returns. */
  readonly onClear?: () => void;
  /** `min` and `max` hold only for arrows and faders: a typed number may lie beyond them. */
  readonly loose?: boolean;
  /** The numbers on the way to the wanted one do harm: those of arrows wait for Enter, too. */
  readonly isPatient?: boolean;
  /** The number is shown, and not yet set: whoever types the same one sets it. */
  readonly isProposal?: boolean;
  readonly size?: 'small' | 'large';
};

/** Sums and products of larger numbers may be infinite, and no file can hold those. */
const LARGEST = Number.MAX_SAFE_INTEGER;

/**
 * Chromium's wheel steps the number that was clicked last, in place of scrolling; one that is read-only it leaves alone.
 * The next frame is drawn without a trace of that.
 */
function leaveToScrolling({ currentTarget: field }: WheelEvent<HTMLInputElement>): void {
  if (field.readOnly) return;
  field.readOnly = true;
  field.ownerDocument.defaultView?.requestAnimationFrame(() => {
    field.readOnly = false;
  });
}

/**
 * What is typed applies on Enter or on leaving the field, and Escape puts the old number back: a half-typed number
 * never reaches the audience. Arrows and whatever sets the field from outside (a fader, a menu) apply at once.
 */
export function NumberField(props: NumberFieldProps) {
  const { loose, isPatient, isProposal, value, onValue, onClear, ...field } = props;
  const { label, grow, style, size, onBlur, onKeyDown, ...rest } = field;
  const [typed, setTyped] = useState<string>();

  const apply = (text: string | undefined) => {
    setTyped(undefined);
    if (text === '' && value !== null) onClear?.();
    if (!text) return;
    const { min = -LARGEST, max = LARGEST } = loose ? {} : rest;
    const next = Math.min(Number(max), Math.max(Number(min), Number(text)));
    if (next !== value || isProposal) onValue(next);
  };

  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    if (event.key === 'Enter') apply(typed);
    if (event.key === 'Escape' && typed !== undefined) {
      event.stopPropagation(); // the dialog around it stays open
      setTyped(undefined);
    }
  };

  return (
    <FieldBox label={label} grow={grow} style={style}>
      <input
        {...rest}
        type="number"
        value={typed ?? value ?? ''}
        className={controlClass(size)}
        // Only typing tells its kind. Whatever sets the field from outside never leaves it.
        onChange={({ target, nativeEvent }) =>
          'inputType' in nativeEvent || (isPatient && nativeEvent.isTrusted)
            ? setTyped(target.value)
            : apply(target.value)
        }
        onBlur={(event) => {
          apply(typed);
          onBlur?.(event);
        }}
        onKeyDown={press}
        onWheel={leaveToScrolling}
      />
    </FieldBox>
  );
}
