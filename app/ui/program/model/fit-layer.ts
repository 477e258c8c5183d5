import { clamp } from '../../../shared/clamp.ts';
import type { CompositeLayer } from './layer.ts';

/** Seconds. */
const SHORTEST_EFFECT = 0.25;
const SHORTEST_LAYER = 0.25;

/** The layer from 0 to `length`, with its keyframes and its effect at the same relative places. */
export function fitLayerToDuration(layer: CompositeLayer, length: number): CompositeLayer {
  const target = Math.max(1, length);
  const before = layer.duration > 0 ? Math.max(SHORTEST_LAYER, layer.duration) : target;
  const fitted = (seconds: number): number => (seconds / before) * target;
  const { keyframes, effectStart = 0, effectDuration, videoTrimStart = 0, videoTrimEnd } = layer;
  const trimmedToItsEnd = layer.videoTrimStart === undefined && videoTrimEnd === layer.start + before;
  return {
    ...layer,
    start: 0,
    duration: target,
    effectStart: clamp(fitted(effectStart), 0, target),
    effectDuration: effectDuration === undefined ? target : clamp(fitted(effectDuration), SHORTEST_EFFECT, target),
    videoTrimStart,
    ...(videoTrimEnd !== undefined && {
      videoTrimEnd: Math.max(videoTrimStart, trimmedToItsEnd ? target : videoTrimEnd),
    }),
    ...(keyframes && {
      keyframes: keyframes.map((keyframe) => ({
        ...keyframe,
        time: clamp(fitted(keyframe.time - layer.start), 0, target),
      })),
    }),
  };
}
