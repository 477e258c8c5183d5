import type { ReactNode } from 'react';
import { NumberField } from '../../kit/index.ts';
import { type KnobScale, snapped } from '../../kit/knob-scale.ts';

type SteppedFieldProps = Omit<KnobScale, 'logarithmic'> & {
  readonly name: string;
  /** The words above it, where its place doesn't say it. */
  readonly label?: ReactNode;
  readonly value: number;
  readonly onChange: (value: number) => void;
};

/** A typed number lands on one of the parameter's steps. */
export function SteppedField({ name, onChange, ...field }: SteppedFieldProps) {
  return <NumberField {...field} aria-label={name} onValue={(typed) => onChange(snapped(field, typed))} />;
}
