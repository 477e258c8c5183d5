/** What a slider or number field takes. A step of 0 allows any number. */
export type NumberRange = { readonly min: number; readonly max: number; readonly step: number };

type Attributes = { readonly type: string; readonly min: string; readonly max: string; readonly step: string };

export function numberRangeOf({ type, min, max, step }: Attributes): NumberRange {
  const slider = type === 'range';
  return {
    min: Number(min || (slider ? 0 : -Infinity)),
    max: Number(max || (slider ? 100 : Infinity)),
    step: step === 'any' ? 0 : Number(step || 1),
  };
}

export const isBounded = ({ min, max }: NumberRange): boolean => Number.isFinite(min) && Number.isFinite(max);

/** Without the tail that binary fractions leave: 0.2 + 0.1 is 0.3. */
export const tidy = (value: number): number => Number(value.toPrecision(12));

/** Why the control can't take the number, in one sentence. */
export function numberProblem({ min, max, step }: NumberRange, value: number): string | undefined {
  if (!Number.isFinite(value) || value < min || value > max) return `Enter a value between ${min} and ${max}.`;
  const base = Number.isFinite(min) ? min : 0;
  const steps = step === 0 ? 0 : (value - base) / step;
  return Math.abs(steps - Math.round(steps)) > 1e-7 ? `Use increments of ${step} starting at ${base}.` : undefined;
}
