import type { TextFont } from './text-format.ts';

export type CompositeLayerKind =
  | 'web-link'
  | 'quiz'
  | 'scoreboard'
  | 'countdown'
  | 'timer'
  | 'animated-title'
  | 'background'
  | 'element'
  | 'image'
  | 'lower-third'
  | 'video'
  | 'video-feed';

/** A countdown or a clock. Holds wall-clock times, never a ticking value: every window shows the same second. */
export type TimerState = {
  readonly mode: 'countdown' | 'stopwatch' | 'target' | 'time-of-day';
  readonly durationMs: number;
  readonly elapsedMs: number;
  readonly startedAt: number | null;
  readonly startOnTake: boolean;
};

/**
 * One layer of a composition, of the live layer stacks or of the program background. A layer is a value: an edit
 * replaces the record. The same layer can stand in several lists at once.
 */
export type CompositeLayer = {
  readonly id: string;
  readonly name: string;
  readonly kind: CompositeLayerKind;
  readonly enabled: boolean;
  /** Seconds of composition time; the layer shows while start <= time <= start + duration. */
  readonly start: number;
  readonly duration: number;
  /** Percent. */
  readonly opacity: number;
  readonly content: string;
  /** `#rrggbb`. */
  readonly color: string;
  readonly fontFamily: TextFont;
  /** Pixels on a picture of 1920 x 1080. */
  readonly fontSize: number;
  readonly motion: string;
  readonly effect: string;
  readonly backgroundStyle: string;
  /** Percent. */
  readonly scale: number;
  /** Degrees. */
  readonly rotate: number;
  readonly depth?: number;
  readonly timer?: TimerState;
};
