import { isOneOf, isRecordOf, isTextLike, isWithin } from '../../../shared/check.ts';
import { refuseUnless } from '../../../shared/refusal.ts';

/** How the background of a camera picture is made transparent. Numbers run from 0 to 1. */
export type BackgroundRemovalSettings = {
  readonly mode: 'off' | 'chroma' | 'ai';
  /** The key colour, `#rrggbb`. */
  readonly color: string;
  readonly tolerance: number;
  readonly softness: number;
  readonly spill: number;
  /** Confidence at the edge of a person. */
  readonly threshold: number;
};

export function defaultBackgroundRemoval(): BackgroundRemovalSettings {
  return { mode: 'off', color: '#00ff00', tolerance: 0.18, softness: 0.12, spill: 0.5, threshold: 0.5 };
}

export const isBackgroundRemoval = isRecordOf<BackgroundRemovalSettings>({
  mode: isOneOf(['off', 'chroma', 'ai']),
  color: isTextLike(/^#[0-9a-f]{6}$/i),
  tolerance: isWithin(0, 1),
  softness: isWithin(0, 1),
  spill: isWithin(0, 1),
  threshold: isWithin(0, 1),
});

export function validateBackgroundRemoval(value: unknown): asserts value is BackgroundRemovalSettings {
  refuseUnless(isBackgroundRemoval(value), 'Invalid background removal settings');
}

/** What can't be read removes nothing. */
export function readBackgroundRemoval(value: unknown): BackgroundRemovalSettings {
  return isBackgroundRemoval(value) ? value : defaultBackgroundRemoval();
}
