import type { UserAsset } from '../../program/model/live-background.ts';
import { changeProgram } from '../../program/operations/change-program.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { phoneMediaId } from '../model/user-asset.ts';
import { withLibrary } from './change-library.ts';

const othersThan = ({ library }: State, { key }: UserAsset) => library.userAssets.filter((one) => one.key !== key);

export const listUserAsset: Operation<[asset: UserAsset]> = (state, _, asset) => ({
  state: withLibrary(state, { userAssets: [asset, ...othersThan(state, asset)] }),
});

/** The account's uploads stay: the service may fail to name them again. */
export const listPhoneMedia: Operation<[media: readonly UserAsset[]]> = (state, _, media) => ({
  state: withLibrary(state, {
    userAssets: [...media, ...state.library.userAssets.filter((one) => !phoneMediaId(one))],
  }),
});

/** Layers keep its address. A camera that has taken its place behind Program stays. */
export const forgetUserAsset: Operation<[asset: UserAsset]> = (state, _, asset) => {
  const without = withLibrary(state, { userAssets: othersThan(state, asset) });
  const { asset: chosen, ...background } = state.program.liveBackgroundSelection;
  if (chosen?.key !== asset.key) return { state: without };
  const mode = background.mode === 'user-video' ? 'procedural' : background.mode;
  return changeProgram(without, { liveBackgroundSelection: { ...background, mode } });
};
