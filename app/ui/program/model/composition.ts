import { isFlag, isListOf, isNumber, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import type { CompositeLayer } from './layer.ts';
import { isLayer } from './layer-check.ts';

/** Time without ticking: any window computes the same position from it. */
export type CompositionTransport = {
  readonly playing: boolean;
  /** Seconds at `startedAt`. */
  readonly position: number;
  /** Wall clock, milliseconds. */
  readonly startedAt: number;
};

/** A timed set of layers; later layers lie on top. */
export type Composition = {
  readonly name: string;
  readonly layers: readonly CompositeLayer[];
  /** Seconds. */
  readonly duration: number;
  readonly loop: boolean;
  readonly transport?: CompositionTransport;
  /** The camera of `video-feed` layers that name none. */
  readonly activeDeviceId?: string;
};

export const isTransport = isRecordOf<CompositionTransport>({
  playing: isFlag,
  position: isNumber,
  startedAt: isNumber,
});

export const isComposition = isRecordOf<Composition>({
  name: isText,
  layers: isListOf(isLayer),
  duration: isNumber,
  loop: isFlag,
  transport: isOptional(isTransport),
  activeDeviceId: isOptional(isText),
});

/** Seconds. A composition that tells no length lasts half a minute. */
export function compositionLength({ duration }: Pick<Composition, 'duration'>): number {
  return Math.max(1, duration || 30);
}

/** Where a transport stands, in seconds. */
export function mediaPosition(transport: CompositionTransport, now: number, duration: number, loop = true): number {
  const run = transport.playing ? Math.max(0, now - transport.startedAt) / 1000 : 0;
  const position = Math.max(0, transport.position + run);
  const length = Math.max(1, duration);
  return loop ? position % length : Math.min(position, length);
}

/** Played or paused from where it stands, or from the beginning. */
export function transportState(
  previous: CompositionTransport,
  playing: boolean,
  now: number,
  duration: number,
  reset = false,
): CompositionTransport {
  return { playing, position: reset ? 0 : mediaPosition(previous, now, duration), startedAt: now };
}
