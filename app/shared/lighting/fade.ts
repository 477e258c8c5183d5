import { isOneOf } from '../check.ts';
import { clamp } from '../clamp.ts';

export const fadeCurves = ['linear', 'ease-in', 'ease-out', 'ease-in-out'] as const;
export type FadeCurve = (typeof fadeCurves)[number];
export const isFadeCurve = isOneOf(fadeCurves);

export function easeFade(curve: FadeCurve | undefined, progress: number): number {
  const p = Number.isFinite(progress) ? clamp(progress, 0, 1) : 0;
  if (curve === 'ease-in') return p * p;
  if (curve === 'ease-out') return 1 - (1 - p) ** 2;
  if (curve === 'ease-in-out') return p < 0.5 ? 2 * p * p : 1 - (2 - 2 * p) ** 2 / 2;
  return p;
}

/** How far a fade has come, `elapsed` after its start. One without length is a snap at its start. */
export function fadeProgress(elapsed: number, fadeMs: number): number {
  return fadeMs === 0 ? Number(elapsed >= 0) : clamp(elapsed / fadeMs, 0, 1);
}

/** Lands on `to` itself: a level a hair above 1 could not be stored. */
export function fadeLevel(from: number, to: number, progress: number): number {
  return progress >= 1 ? to : clamp(from + (to - from) * Math.max(0, progress), 0, 1);
}

/** A linear curve is the default, and is not written. */
export const writtenFadeCurve = (fadeCurve: FadeCurve | undefined): { fadeCurve?: FadeCurve } =>
  fadeCurve && fadeCurve !== 'linear' ? { fadeCurve } : {};
