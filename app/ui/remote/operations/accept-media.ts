import type { RemoteMediaFile } from '../../../shared/remote-relay.ts';
import { withLibrary } from '../../library/operations/change-library.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import type { UserAsset } from '../../program/model/live-background.ts';
import { layerOfKind } from '../../program/model/new-layer.ts';
import type { ScoreboardSide, ScoreboardState } from '../../program/model/scoreboard.ts';
import { updateScoreboardEverywhere } from '../../program/operations/live-actions.ts';
import { stillThere } from '../../shell/model/remote-area.ts';
import type { Moment, Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { scoreboardsOf } from '../model/live-view.ts';
import { remoteLayerDuration, withLayerAddedAndSelected } from './add-layer.ts';

export type PhoneUpload = Pick<RemoteMediaFile, 'id' | 'target' | 'layerId'>;

const NO_SCOREBOARD = 'The scoreboard was removed. Upload its logo again after choosing another scoreboard.';

function withLogo(state: State, moment: Moment, layerId: string, side: ScoreboardSide, logo: string): State {
  const { id } = stillThere(scoreboardsOf(state.program), layerId, NO_SCOREBOARD);
  const change = (board: ScoreboardState) => ({ ...board, [side]: { ...board[side], logo } });
  return updateScoreboardEverywhere(state, moment, id, change, false, { in: 'layer-mode' }).state ?? state;
}

function mediaLayer(
  { id, target }: PhoneUpload,
  { name, url, contentType }: UserAsset,
  duration: number,
): CompositeLayer {
  const type = contentType.startsWith('video/') ? 'video' : 'image';
  const isBackground = target === 'background';
  return {
    ...layerOfKind(isBackground ? 'background' : type, `remote-layer-${id}`),
    backgroundStyle: isBackground ? 'imported' : 'solid',
    motion: 'none',
    start: 0,
    duration,
    name,
    content: name,
    importedSource: url,
    importedMediaType: type,
    videoTrimStart: 0,
  };
}

/** A phone's file, saved on this computer by now, takes its place in the layer preview and among the uploads. */
export const acceptRemoteMedia: Operation<[upload: PhoneUpload, asset: UserAsset]> = (state, moment, upload, asset) => {
  const { target, layerId = '' } = upload;
  const placed =
    target === 'home-logo' || target === 'away-logo'
      ? withLogo(state, moment, layerId, target === 'home-logo' ? 'home' : 'away', asset.url)
      : withLayerAddedAndSelected(state, mediaLayer(upload, asset, remoteLayerDuration(state)));
  const others = state.library.userAssets.filter(({ key }) => key !== asset.key);
  return {
    state: withLibrary(placed, {
      userAssets: [{ ...asset, uploadedAt: new Date(moment.now).toISOString() }, ...others],
    }),
    say: `${asset.name} saved from phone and added to layer Preview`,
  };
};
