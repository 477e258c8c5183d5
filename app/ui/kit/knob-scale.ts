import { clamp } from '../../shared/clamp.ts';

/** How a turn becomes a value. A scale that begins at 0 has no logarithm, and is linear whatever it asks for. */
export type KnobScale = {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly logarithmic?: boolean;
};

export const isLogarithmic = ({ logarithmic = false, min }: KnobScale): boolean => logarithmic && min > 0;

/** The nearest multiple of the step that lies on the scale. */
export const snapped = ({ min, max, step }: KnobScale, value: number): number =>
  clamp(Number((Math.round(value / step) * step).toFixed(6)), min, max);

/** From 0 to 1. */
export function positionOf(scale: KnobScale, value: number): number {
  const { min, max } = scale;
  const within = clamp(value, min, max);
  return isLogarithmic(scale) ? Math.log(within / min) / Math.log(max / min) : (within - min) / (max - min);
}

export function valueAt(scale: KnobScale, position: number): number {
  const { min, max } = scale;
  return snapped(scale, isLogarithmic(scale) ? min * (max / min) ** position : min + position * (max - min));
}

/** The value after one notch of the wheel: about a hundredth of the way, a tenth of that when `fine`, and never less than a step. */
export function wheelStep(scale: KnobScale, value: number, deltaY: number, fine = false): number {
  if (deltaY === 0 || !Number.isFinite(deltaY)) return value;
  const { min, max, step } = scale;
  const direction = deltaY < 0 ? 1 : -1;
  const distance = isLogarithmic(scale)
    ? Math.abs(value * Math.expm1(direction * (fine ? 0.005 : 0.05)))
    : step * (fine ? 1 : Math.round((max - min) / step / 100));
  return snapped(scale, value + direction * Math.max(step, distance));
}
