import type { CompositeLayer } from '../../program/model/layer.ts';
import { hasImportedVideo } from '../../program/model/layer-media.ts';
import { isVideoAsset, type UserAsset } from '../../program/model/live-background.ts';

/** A video that nobody uploaded, in the form of one that was. */
export function videoAsset({ key, name, url }: Pick<UserAsset, 'key' | 'name' | 'url'>): UserAsset {
  return { key, name, url, contentType: 'video/mp4', size: 0, uploadedAt: '' };
}

/** Each video of a composition once, under the name of its first layer. */
function layerVideos(layers: readonly CompositeLayer[]): readonly UserAsset[] {
  return layers
    .filter(hasImportedVideo)
    .filter((layer, index, all) => all.findIndex((one) => one.importedSource === layer.importedSource) === index)
    .map(({ id, name, importedSource = '' }) => ({
      ...videoAsset({ key: id, name, url: importedSource }),
      sourceLabel: 'Compositor layer',
    }));
}

/** The uploaded videos, then those that only the composition knows. */
export function accountVideos(uploads: readonly UserAsset[], layers: readonly CompositeLayer[]): readonly UserAsset[] {
  const uploaded = uploads.filter(isVideoAsset);
  return [...uploaded, ...layerVideos(layers).filter(({ url }) => !uploaded.some((one) => one.url === url))];
}
