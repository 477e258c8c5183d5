import type { CompositeLayer } from './layer.ts';
import { layerKindDefaults } from './layer-defaults.ts';
import type { CompositeLayerKind } from './layer-kinds.ts';

/** In place of a camera's id: the layer shows a shared screen or window. */
export const SCREEN_DEVICE = 'screen';

export const isScreenCapture = ({ kind, deviceId }: CompositeLayer): boolean =>
  kind === 'video-feed' && deviceId === SCREEN_DEVICE;

/** Only these take a LUT and a key. A background that was a camera once may still carry them. */
export const isCapture = ({ kind, deviceId }: CompositeLayer): boolean =>
  kind === 'video-feed' || (kind === 'background' && Boolean(deviceId));

/** A copy of a layer goes on showing the capture of the layer that it was made from. */
export const captureIdOf = ({ captureSourceId, id }: CompositeLayer): string => captureSourceId ?? id;

export function layerOfKind(kind: CompositeLayerKind, id: string): CompositeLayer {
  return { ...layerKindDefaults[kind], id, kind, enabled: true };
}
