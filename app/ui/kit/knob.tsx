import type { ComponentProps, KeyboardEvent, PointerEvent, ReactNode, SyntheticEvent } from 'react';
import { useRef } from 'react';
import { clamp } from '../../shared/clamp.ts';
import { holdPointer } from './hold-pointer.ts';
import css from './knob.module.css';
import { isLogarithmic, type KnobScale, positionOf, snapped, valueAt, wheelStep } from './knob-scale.ts';
import { names } from './names.ts';
import { useWheel } from './wheel.ts';

type KnobProps = KnobScale &
  Omit<ComponentProps<'div'>, 'onChange' | 'className' | 'children' | 'ref'> & {
    /** Its whole name, by which a controller finds it too. */
    readonly label: string;
    /** The word above it. */
    readonly caption: ReactNode;
    readonly value: number;
    readonly resetValue: number;
    readonly format?: (value: number) => string;
    /** For a strip: a small dial between caption and reading, in one line. */
    readonly compact?: boolean;
    /** Where a number field beside it shows the value. */
    readonly withoutReading?: boolean;
    readonly disabled?: boolean;
    /** Hears only another value than it has. */
    readonly onChange: (value: number) => void;
  };

const HINT =
  'Drag up or right to increase. Shift-drag or Shift-scroll for fine adjustment. Scroll to adjust. Arrow keys adjust; double-click or Enter resets.';

/** Pixels from one end to the other. */
const SWEEP = 150;
const FINE_SWEEP = 1500;

const keySteps: Readonly<Record<string, number>> = {
  ArrowUp: 1,
  ArrowRight: 1,
  ArrowDown: -1,
  ArrowLeft: -1,
  PageUp: 10,
  PageDown: -10,
};

/** A rotary control. Its arc has the colour `--tint` of what is around it, or else the accent. */
export function ParameterKnob(props: KnobProps) {
  const { label, caption, value, min, max, step, logarithmic, resetValue, format = String, ...more } = props;
  const { compact, withoutReading, disabled, onChange, ...rest } = more;
  const scale = { min, max, step, logarithmic };
  // A drag outlives the drawing in which it began.
  const latest = useRef({ value, onChange });
  latest.current = { value, onChange };

  const set = (next: number): void => {
    if (disabled || next === latest.current.value) return;
    latest.current.value = next;
    latest.current.onChange(next);
  };

  const wheel = useWheel(({ deltaY, shiftKey }) => {
    set(wheelStep(scale, latest.current.value, deltaY, shiftKey));
    return !disabled;
  });

  const grab = (press: PointerEvent<HTMLElement>): void => {
    if (press.button !== 0 || disabled) return;
    press.currentTarget.focus();
    let last: { clientX: number; clientY: number } = press;
    let position = positionOf(scale, value);
    holdPointer(press.currentTarget, press, {
      move(pointer) {
        const way = pointer.clientX - last.clientX - (pointer.clientY - last.clientY);
        position = clamp(position + way / (pointer.shiftKey ? FINE_SWEEP : SWEEP), 0, 1);
        last = pointer;
        set(valueAt(scale, position));
      },
      giveBack: () => set(value),
    });
  };

  const press = (event: KeyboardEvent): void => {
    const steps = keySteps[event.key];
    const ends: Readonly<Record<string, number>> = { Home: min, End: max, Enter: resetValue };
    const next = steps ? snapped(scale, value + steps * step) : ends[event.key];
    if (next === undefined || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    set(next);
  };

  const hearController = ({ nativeEvent }: SyntheticEvent): void => {
    if ('detail' in nativeEvent && typeof nativeEvent.detail === 'number') set(snapped(scale, nativeEvent.detail));
  };

  return (
    <div
      {...rest}
      ref={wheel}
      role="slider"
      tabIndex={disabled ? -1 : 0}
      title={HINT}
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={value}
      aria-valuetext={format(value)}
      aria-disabled={disabled}
      data-midi-continuous="true"
      data-midi-log={isLogarithmic(scale)}
      className={names(css.knob, compact && css.compact)}
      onPointerDown={grab}
      onDoubleClick={() => set(resetValue)}
      onKeyDown={press}
      onInput={hearController}
    >
      <span className={css.caption}>{caption}</span>
      <Dial from={min < 0 && max > 0 ? positionOf(scale, 0) : 0} to={positionOf(scale, value)} />
      {!withoutReading && <span className={css.reading}>{format(value)}</span>}
    </div>
  );
}

/** Filled from zero to the value, to either side, as a slider is. */
function Dial({ from, to }: { readonly from: number; readonly to: number }) {
  const arc = (start: number, length: number) => ({
    r: 21,
    pathLength: 360,
    strokeDasharray: `${270 * length} 360`,
    transform: `rotate(${135 + 270 * start})`,
  });
  return (
    <svg viewBox="-24 -24 48 48" aria-hidden="true" className={css.dial}>
      <circle {...arc(0, 1)} className={css.track} />
      <circle {...arc(Math.min(from, to), Math.abs(to - from))} className={css.arc} />
      <circle r={15.5} className={css.cap} />
      <line y1={-6} y2={-13} transform={`rotate(${-135 + 270 * to})`} className={css.pointer} />
    </svg>
  );
}
