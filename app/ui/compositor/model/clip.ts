import { clamp } from '../../../shared/clamp.ts';
import { mediaTypeOf } from '../../../shared/media-types.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { hasImportedVideo } from '../../program/model/layer-media.ts';
import { captureIdOf, isScreenCapture } from '../../program/model/new-layer.ts';
import { endOf, hundredths, inSeconds, SHORTEST_CLIP } from './timeline.ts';

export type ClipSide = 'start' | 'end';

/** Seconds of the video file. */
const SHORTEST_SOURCE = 0.1;

export const clipSpan = (layer: Pick<CompositeLayer, 'start' | 'duration'>): string =>
  `${inSeconds(layer.start)} - ${inSeconds(endOf(layer))}`;

/** What the layer's video shows at a time of the composition. One that is shorter than its layer has begun again. */
function sourceTimeAt({ start, videoTrimStart = 0, videoTrimEnd = Infinity }: CompositeLayer, time: number): number {
  const run = time - start;
  const length = Math.max(SHORTEST_SOURCE, videoTrimEnd - videoTrimStart);
  return hundredths(videoTrimStart + (run % length));
}

/** A second layer of a shared screen shows the same screen, without asking again. */
export const copyOf = (layer: CompositeLayer, id: string): CompositeLayer => ({
  ...layer,
  id,
  ...(isScreenCapture(layer) && { captureSourceId: captureIdOf(layer) }),
});

/** The layer up to a time. Later keyframes go with what is cut off. */
export function clipUntil(layer: CompositeLayer, time: number): CompositeLayer {
  const { keyframes, start, videoTrimStart = 0, videoTrimEnd = Infinity } = layer;
  return {
    ...layer,
    duration: hundredths(time - start),
    ...(keyframes && { keyframes: keyframes.filter((keyframe) => keyframe.time <= time) }),
    // A cut never brings back what was trimmed away.
    ...(hasImportedVideo(layer) && { videoTrimEnd: hundredths(Math.min(videoTrimEnd, videoTrimStart + time - start)) }),
  };
}

/** The layer from a time on. */
export function clipFrom(layer: CompositeLayer, time: number): CompositeLayer {
  const { keyframes } = layer;
  return {
    ...layer,
    start: time,
    duration: hundredths(endOf(layer) - time),
    ...(keyframes && { keyframes: keyframes.filter((keyframe) => keyframe.time >= time) }),
    ...(hasImportedVideo(layer) && { videoTrimStart: sourceTimeAt(layer, time) }),
  };
}

/** One edge at another time; the other stays. */
export function withEdgeAt(layer: CompositeLayer, side: ClipSide, time: number): Partial<CompositeLayer> {
  const end = endOf(layer);
  const start = side === 'start' ? hundredths(Math.min(time, Math.max(0, end - SHORTEST_CLIP))) : layer.start;
  return { start, duration: hundredths(Math.max(SHORTEST_CLIP, (side === 'start' ? end : time) - start)) };
}

/** A background shows its camera first, then its pattern, then its media. */
export const noOtherSource = { deviceId: undefined, proceduralParams: undefined } satisfies Partial<CompositeLayer>;

const ADDRESS = /^(https?:\/\/[^\s/]|blob:|data:)/;

/** What an address leads to, by its ending. Many tell nothing. */
function typeOfAddress(address: string): 'image' | 'video' | undefined {
  const [type] = (/^data:(.*)/.exec(address)?.[1] ?? mediaTypeOf(address.replace(/[?#].*/, ''))).split('/');
  return type === 'image' || type === 'video' ? type : undefined;
}

/** Other media: what was known of the last file, and where it was cut, doesn't hold for this one. */
export function withSource({ kind, importedMediaType }: CompositeLayer, address: string): Partial<CompositeLayer> {
  const type = kind === 'image' || kind === 'video' ? kind : (typeOfAddress(address) ?? importedMediaType ?? 'image');
  return {
    // Not with the first letter that is typed.
    ...(kind === 'background' && ADDRESS.test(address) && noOtherSource),
    importedSource: address || undefined,
    importedMediaType: address ? type : undefined,
    mediaSourceDuration: undefined,
    videoTrimStart: undefined,
    videoTrimEnd: undefined,
  };
}

export function withSourceIn(layer: CompositeLayer, seconds: number): Partial<CompositeLayer> {
  const from = hundredths(clamp(seconds, 0, layer.mediaSourceDuration ?? Infinity));
  const to = Math.max(layer.videoTrimEnd ?? from + layer.duration, from + SHORTEST_SOURCE);
  return { videoTrimStart: from, videoTrimEnd: hundredths(to) };
}

export function withSourceOut(layer: CompositeLayer, seconds: number): Partial<CompositeLayer> {
  const to = clamp(seconds, SHORTEST_SOURCE, layer.mediaSourceDuration ?? Infinity);
  return { videoTrimEnd: hundredths(Math.max(to, (layer.videoTrimStart ?? 0) + SHORTEST_SOURCE)) };
}

/** `1:02.5`. */
export function formatTrimTime(seconds: number): string {
  const tenths = Number.isFinite(seconds) ? Math.round(Math.max(0, seconds) * 10) : 0;
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`;
}
