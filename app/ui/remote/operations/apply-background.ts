import { BACKGROUNDS_PATH } from '../../../shared/background-pack.ts';
import { Refusal } from '../../../shared/refusal.ts';
import {
  applyBackgroundToCue,
  applyBackgroundToLayer,
  proceduralBackgroundLayer,
  videoBackgroundLayer,
} from '../../library/model/live-background-layer.ts';
import { proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { GALLERY_CATEGORY, isVideoAsset } from '../../program/model/live-background.ts';
import type { ProgramSlice } from '../../program/model/program-state.ts';
import { chooseBackgroundPreset, setLiveVideoBackground } from '../../program/operations/background.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { BackgroundSource } from '../model/browsing.ts';

export const NO_BACKGROUND = 'Background no longer available';

function withOwnBackgrounds({ program, queue }: State, background: CompositeLayer): ProgramSlice {
  const replace = (layer: CompositeLayer) => applyBackgroundToLayer(layer, background);
  return {
    ...program,
    liveLayerDraftLayers: program.liveLayerDraftLayers.map(replace),
    liveLayerProgramLayers: program.liveLayerProgramLayers.map(replace),
    liveCue: applyBackgroundToCue(program.liveCue, background),
    ...(program.liveTabMode === 'playlist' && { onProgramBackground: selectedCue(queue).composition ?? null }),
  };
}

/** Compositions bring backgrounds of their own, which would hide the choice: they take it over. */
export const applyRemoteBackground: Operation<[source: BackgroundSource]> = (state, moment, source) => {
  if ('preset' in source) {
    const { preset } = source;
    const program = withOwnBackgrounds(state, proceduralBackgroundLayer(preset, proceduralShaderParams(preset)));
    return chooseBackgroundPreset({ ...state, program }, moment, preset);
  }
  const { asset } = source;
  if (!isVideoAsset(asset)) throw new Refusal(NO_BACKGROUND);
  const program = {
    ...withOwnBackgrounds(state, videoBackgroundLayer(asset)),
    ...(asset.url.startsWith(BACKGROUNDS_PATH) && { liveBackgroundCategory: GALLERY_CATEGORY }),
  };
  return setLiveVideoBackground({ ...state, program }, moment, asset);
};
