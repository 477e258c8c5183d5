import type { CompositeLayer } from './layer.ts';
import { layerKindDefaults, layerPlacementDefaults } from './layer-defaults.ts';
import type { CompositeLayerKind } from './layer-kinds.ts';

/** In place of a camera's id: the layer shows a shared screen or window. */
export const SCREEN_DEVICE = 'screen';

/** Shown whole, whatever its shape: a slide has words at its edges, and a camera has none. */
export const sharedScreen = { deviceId: SCREEN_DEVICE, name: 'Screen Capture', imageFit: 'contain' } as const;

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

const placing = ['x', 'y', 'scale', 'rotate', 'rotateX', 'rotateY'] as const;

const isMoved = (layer: CompositeLayer): boolean =>
  placing.some((parameter) => {
    const usual = layerPlacementDefaults[parameter];
    return (layer[parameter] ?? usual) !== usual || layer.keyframes?.some((one) => one.parameter === parameter);
  });

/**
 * A capture that is sent alone fills the picture, and is as bright as it is. The place and strength that it begins with
 * are for one among others: with nothing behind it, they would only frame and darken it. One that was moved or enlarged by
 * hand stays where it was put.
 */
export function aloneOnPicture(layers: readonly CompositeLayer[]): readonly CompositeLayer[] {
  const [layer] = layers;
  if (!layer || layers.length > 1 || layer.kind !== 'video-feed') return layers;
  const opacity = layer.opacity === layerKindDefaults['video-feed'].opacity ? 100 : layer.opacity;
  return [{ ...layer, ...(!isMoved(layer) && { mediaFrame: 'canvas' }), opacity }];
}
