import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerPlacementDefaults } from '../../program/model/layer-defaults.ts';
import { isVideoAsset, type UserAsset } from '../../program/model/live-background.ts';
import { noOtherSource } from './clip.ts';
import { type NewLayer, newLayerOfKind } from './layer-makers.ts';

const sortOf = (asset: UserAsset) => (isVideoAsset(asset) ? 'video' : 'image');

/**
 * What makes a layer show an upload, from its beginning: the trim of another film means nothing for it. A camera or a
 * pattern that a background showed gives way.
 */
export const sourceFields = (asset: UserAsset) =>
  ({
    ...noOtherSource,
    importedSource: asset.url,
    importedMediaType: sortOf(asset),
    videoTrimStart: isVideoAsset(asset) ? 0 : undefined,
    videoTrimEnd: undefined,
    mediaSourceDuration: undefined,
  }) satisfies Partial<CompositeLayer>;

export function assetLayer(asset: UserAsset, kind: 'video' | 'image' | 'background' = sortOf(asset)): NewLayer {
  return {
    ...newLayerOfKind(kind),
    ...(kind !== 'image' && { backgroundStyle: 'imported' }),
    ...sourceFields(asset),
    name: asset.name,
    content: asset.name,
  };
}

/** A background stays one. Any other layer that showed no media yet loses its place: that was a title's or a clock's. */
export function withAsset(layer: CompositeLayer, asset: UserAsset): CompositeLayer {
  const { kind, importedSource, imageFit = 'contain', videoTrimStart, videoTrimEnd } = layer;
  const isBackground = kind === 'background';
  return {
    ...layer,
    ...(!isBackground && !importedSource && layerPlacementDefaults),
    ...(isBackground ? { backgroundStyle: 'imported' } : { kind: sortOf(asset) }),
    ...sourceFields(asset),
    ...(!isVideoAsset(asset) && { videoTrimStart, videoTrimEnd }),
    imageFit,
    content: asset.name,
  };
}
