import { clamp } from '../../../shared/clamp.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { LONGEST_TIME } from '../../program/model/sound-layer.ts';
import { starterCompositeLayers } from '../../program/model/starter.ts';
import type { CompositorState } from './compositor-state.ts';

/** Seconds, like every time here. */
export const SHORTEST_TIMELINE = 10;
export const SHORTEST_CLIP = 0.25;

export const snapSteps = [0.1, 0.25, 0.5, 1] as const;

export const hundredths = (seconds: number): number => Math.round(seconds * 100) / 100;

export const inSeconds = (time: number): string => `${time.toFixed(1)}s`;

export const endOf = ({ start, duration }: Pick<CompositeLayer, 'start' | 'duration'>): number => start + duration;

/** The length of the ruler, and of the composition when it is sent: no layer is cut off. */
export function timelineExtent({ length, layers }: Pick<CompositorState, 'length' | 'layers'>): number {
  return hundredths(clamp(Math.max(length, ...layers.map(endOf)), SHORTEST_TIMELINE, LONGEST_TIME));
}

export const snapStep = (snap: number): number => Math.max(0.1, snap);

export const snapped = (time: number, snap: number): number =>
  hundredths(Math.round(time / snapStep(snap)) * snapStep(snap));

/** The nearest start at which the whole layer stays on the timeline. */
export const fittingStart = (start: number, { duration }: CompositeLayer, extent: number): number =>
  hundredths(clamp(start, 0, Math.max(0, extent - duration)));

export function playheadAt(compositor: CompositorState, now: number): number {
  const { origin, time } = compositor;
  return clamp(origin === null ? time : (now - origin) / 1000, 0, timelineExtent(compositor));
}

export const layerOf = ({ layers }: CompositorState, id: string): CompositeLayer | undefined =>
  layers.find((layer) => layer.id === id);

/** There always is one to show. That of an empty composition is in no list, so editing it changes nothing. */
export function selectedLayer(compositor: CompositorState): CompositeLayer {
  const { layers, selectedLayerId, lastLayerId } = compositor;
  return (
    layerOf(compositor, selectedLayerId) ?? layerOf(compositor, lastLayerId) ?? layers[0] ?? starterCompositeLayers[0]
  );
}
