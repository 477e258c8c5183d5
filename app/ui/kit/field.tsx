import type { ComponentPropsWithRef, CSSProperties, ReactNode } from 'react';
import css from './field.module.css';
import { names } from './names.ts';

/** Every field is labelled: by words that stand beside it, or by an `aria-label` where its place says it. */
type Labelled = { readonly label: ReactNode } | { readonly label?: undefined; readonly 'aria-label': string };

type Place = {
  /** Takes the room that is left in a row. */
  readonly grow?: boolean;
  /** For the whole field, its words included. */
  readonly style?: CSSProperties;
};

/** Whatever the native control takes passes through to it, but for its look. */
export type FieldProps<Tag extends 'input' | 'select' | 'textarea'> = Omit<
  ComponentPropsWithRef<Tag>,
  'className' | 'size' | 'style' | 'type'
> &
  Labelled &
  Place;

type Sized = {
  /** `large` is for what is hit in a hurry. The width comes from the layout. */
  readonly size?: 'small' | 'large';
};

type FieldBoxProps = Place & { readonly label?: ReactNode; readonly children: ReactNode };

/** A control with its words above it. */
export function FieldBox({ label, grow, style, children }: FieldBoxProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className={names(css.field, grow && css.grow)} style={style}>
      {label !== undefined && <span className={css.label}>{label}</span>}
      {children}
    </label>
  );
}

export const controlClass = (size: Sized['size'], ...more: (string | undefined)[]): string =>
  names(css.control, ...more, size === 'large' && css.large);

type TextType = 'text' | 'search' | 'email' | 'password' | 'url' | 'tel' | 'date' | 'time' | 'datetime-local';

export function TextField(props: FieldProps<'input'> & Sized & { readonly type?: TextType }) {
  const { label, grow, style, size, type = 'text', ...rest } = props;
  return (
    <FieldBox label={label} grow={grow} style={style}>
      <input {...rest} type={type} className={controlClass(size)} />
    </FieldBox>
  );
}

export function TextArea({ label, grow, style, ...rest }: FieldProps<'textarea'>) {
  return (
    <FieldBox label={label} grow={grow} style={style}>
      <textarea {...rest} className={controlClass('small', css.area)} />
    </FieldBox>
  );
}

export function ColorField({ label, grow, style, size, ...rest }: FieldProps<'input'> & Sized) {
  return (
    <FieldBox label={label} grow={grow} style={style}>
      <input {...rest} type="color" className={controlClass(size, css.color)} />
    </FieldBox>
  );
}

type SliderProps = FieldProps<'input'> & {
  readonly value: number;
  /** The value in the operator's words: "80%", "-6 dB". */
  readonly reading?: ReactNode;
};

export function Slider({ label, grow, style, reading, value, min = 0, max = 100, ...rest }: SliderProps) {
  const words = label !== undefined && (
    <>
      {label}
      {/* An `output` here would take the label away from the slider. */}
      <span aria-hidden className={css.reading}>
        {reading}
      </span>
    </>
  );
  return (
    <FieldBox label={words || undefined} grow={grow} style={style}>
      <input
        {...rest}
        type="range"
        value={value}
        min={min}
        max={max}
        className={css.slider}
        style={filled(value, Number(min), Number(max))}
      />
    </FieldBox>
  );
}

/** The track is filled from zero to the value, to either side. */
function filled(value: number, min: number, max: number): CSSProperties {
  const part = (at: number) => Math.min(1, Math.max(0, (at - min) / (max - min)));
  const ends = [part(0), part(value)];
  return { '--from': Math.min(...ends), '--to': Math.max(...ends) } as CSSProperties;
}

function Ticked({ label, grow, style, children }: FieldBoxProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className={names(css.ticked, grow && css.grow)} style={style}>
      {children}
      {label}
    </label>
  );
}

export function CheckBox({ label, grow, style, ...rest }: FieldProps<'input'>) {
  return (
    <Ticked label={label} grow={grow} style={style}>
      <input {...rest} type="checkbox" className={css.check} />
    </Ticked>
  );
}

/** For what is on or off at once; a `CheckBox` belongs to a form or a list. */
export function Switch({ label, grow, style, ...rest }: FieldProps<'input'>) {
  return (
    <Ticked label={label} grow={grow} style={style}>
      {/* biome-ignore lint/a11y/useAriaPropsForRole: a native check box tells its own state */}
      <input {...rest} type="checkbox" role="switch" className={css.switch} />
    </Ticked>
  );
}
