import type { ComponentPropsWithRef, CSSProperties, ReactNode } from 'react';
import css from './field.module.css';
import { names } from './names.ts';

/** Every field is labelled: by words that stand beside it, or by an `aria-label` where its place says it. */
export type Labelled = { readonly label: ReactNode } | { readonly label?: undefined; readonly 'aria-label': string };

/**
 * What native control `Tag` takes, all of it passed through. `style` places the whole field, its label included.
 * `size` is the kit's: there are two heights, and the width comes from the layout.
 */
export type FieldProps<Tag extends 'input' | 'select' | 'textarea'> = Omit<
  ComponentPropsWithRef<Tag>,
  'className' | 'size' | 'type'
> &
  Labelled & { readonly size?: 'small' | 'large' };

type BoxProps = { readonly label: ReactNode; readonly style?: CSSProperties; readonly children: ReactNode };

/** The words above a control. */
export function LabelAbove({ label, style, children }: BoxProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className={css.field} style={style}>
      <span className={css.label}>{label}</span>
      {children}
    </label>
  );
}

type TextType = 'text' | 'search' | 'email' | 'password' | 'url' | 'tel' | 'date' | 'time' | 'datetime-local';

export function TextField({
  label,
  size,
  style,
  type = 'text',
  ...rest
}: FieldProps<'input'> & { readonly type?: TextType }) {
  const className = names(css.control, size === 'large' && css.large);
  if (label === undefined) return <input {...rest} type={type} style={style} className={className} />;
  return (
    <LabelAbove label={label} style={style}>
      <input {...rest} type={type} className={className} />
    </LabelAbove>
  );
}

export function TextArea({ label, size: _, style, ...rest }: FieldProps<'textarea'>) {
  const className = names(css.control, css.area);
  if (label === undefined) return <textarea {...rest} style={style} className={className} />;
  return (
    <LabelAbove label={label} style={style}>
      <textarea {...rest} className={className} />
    </LabelAbove>
  );
}

export function Select({ label, size, style, ...rest }: FieldProps<'select'>) {
  const className = names(css.control, css.select, size === 'large' && css.large);
  if (label === undefined) return <select {...rest} style={style} className={className} />;
  return (
    <LabelAbove label={label} style={style}>
      <select {...rest} className={className} />
    </LabelAbove>
  );
}

export function ColorField({ label, size, style, ...rest }: FieldProps<'input'>) {
  const className = names(css.control, css.color, size === 'large' && css.large);
  if (label === undefined) return <input {...rest} type="color" style={style} className={className} />;
  return (
    <LabelAbove label={label} style={style}>
      <input {...rest} type="color" className={className} />
    </LabelAbove>
  );
}

/** `reading` is the value in the operator's words ("80%"), at the end of the label. */
export function Slider({
  label,
  size: _,
  style,
  reading,
  ...rest
}: FieldProps<'input'> & { readonly reading?: ReactNode }) {
  if (label === undefined) return <input {...rest} type="range" style={style} className={css.slider} />;
  return (
    <LabelAbove
      label={
        <>
          {label} <output className={css.reading}>{reading}</output>
        </>
      }
      style={style}
    >
      <input {...rest} type="range" className={css.slider} />
    </LabelAbove>
  );
}

function Choice({ label, style, children }: BoxProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label className={css.choice} style={style}>
      {children}
      {label}
    </label>
  );
}

export function CheckBox({ label, size: _, style, ...rest }: FieldProps<'input'>) {
  return (
    <Choice label={label} style={style}>
      <input {...rest} type="checkbox" className={css.check} />
    </Choice>
  );
}

export function Switch({ label, size: _, style, ...rest }: FieldProps<'input'>) {
  return (
    <Choice label={label} style={style}>
      {/* biome-ignore lint/a11y/useAriaPropsForRole: a native check box tells its own state */}
      <input {...rest} type="checkbox" role="switch" className={css.switch} />
    </Choice>
  );
}
