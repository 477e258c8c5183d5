import { isImageAsset } from '../../library/model/user-asset.ts';
import { fitLayerToDuration } from '../../program/model/fit-layer.ts';
import { isVideoAsset, type UserAsset } from '../../program/model/live-background.ts';
import { withLayerReplaced } from '../../program/operations/composition.ts';
import type { Account } from '../../shell/model/account.ts';
import type { Operation } from '../../shell/operation.ts';
import { assetLayer, withAsset } from '../model/asset-layers.ts';
import { layerOf, selectedLayer, timelineExtent } from '../model/timeline.ts';
import { appendCompositeLayer } from './add-layers.ts';

export const addAssetAsLayer: Operation<[account: Account, asset: UserAsset]> = (state, moment, account, asset) => {
  const layer = { ...assetLayer(asset), id: moment.newId('user-upload-layer') };
  return appendCompositeLayer(state, moment, account, layer, `${asset.name} added from User uploads`);
};

/** The layer then spans the whole composition. One that was deleted during the upload stays deleted. */
export const applyAssetToLayer: Operation<[id: string, asset: UserAsset]> = (state, _, id, asset) => {
  const layer = layerOf(state.compositor, id);
  if (!layer || !(isImageAsset(asset) || isVideoAsset(asset))) return {};
  return {
    state: withLayerReplaced(state, id, fitLayerToDuration(withAsset(layer, asset), timelineExtent(state.compositor))),
    say: `${asset.name} applied to ${layer.name}`,
  };
};

export const applyAssetToSelectedLayer: Operation<[asset: UserAsset]> = (state, moment, asset) =>
  applyAssetToLayer(state, moment, selectedLayer(state.compositor).id, asset);
