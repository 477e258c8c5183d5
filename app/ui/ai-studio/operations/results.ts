/*
 * Holds the operations that record how a generation goes: one updates the studio's state, the
 * other turns a finished asset into a composite layer.
 */
import { assetLayer } from '../../compositor/model/asset-layers.ts';
import { appendCompositeLayer } from '../../compositor/operations/add-layers.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { isVideoAsset, type UserAsset } from '../../program/model/live-background.ts';
import type { Account } from '../../shell/model/account.ts';
import type { Operation } from '../../shell/operation.ts';
import type { MediaKind } from '../model/request.ts';
import type { StudioState } from '../model/studio-state.ts';

/**
 * Merges one level deep, so passing only `aiBusy` leaves the status text and the jobs as they
 * were.
 */
export const changeStudio: Operation<[part: Partial<StudioState>]> = (state, _, part) => ({
  state: { ...state, aiStudio: { ...state.aiStudio, ...part } },
});

const looks: Readonly<Record<MediaKind, Partial<CompositeLayer>>> = {
  image: {},
  video: {},
  animation: { motion: 'ken-burns' },
  background: { motion: 'shimmer', opacity: 92 },
};

export type AiResult = { readonly asset: UserAsset; readonly kind: MediaKind; readonly prompt: string };

export const addAiResultLayer: Operation<[account: Account, result: AiResult, message: string]> = (
  state,
  moment,
  account,
  { asset, kind, prompt },
  message,
) => {
  // Later entries win: the look of the kind overrides the asset's layer, and the id, prompt and
  // fit override both. A background video takes the plain asset layer but still gets the shimmer
  // and 92 opacity.
  const layer: CompositeLayer = {
    ...(kind === 'background' && !isVideoAsset(asset) ? assetLayer(asset, kind) : assetLayer(asset)),
    ...looks[kind],
    id: moment.newId('ai-generated-layer'),
    aiPrompt: prompt,
    imageFit: 'contain',
  };
  return appendCompositeLayer(state, moment, account, layer, message);
};
