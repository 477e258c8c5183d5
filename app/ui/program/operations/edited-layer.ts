import { templateDuration, titleTemplatePatch } from '../../compositor/model/title-layers.ts';
import type { TitleTemplate } from '../../library/model/title-templates.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { patchSelectedCue } from '../../queue/operations/cues.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { updateCompositeLayer } from './composition.ts';
import { withCueLayers } from './layer-places.ts';
import { updateLiveLayer } from './live-layers.ts';

type Patch = Operation<[id: string, fields: Partial<CompositeLayer>]>;

/** In the Compositor the operator sees the timeline's copy, whatever Quick Edit was opened on last. */
export function isOnTimeline({ queue: { quickEditTarget: target }, workspace }: State, id: string): boolean {
  if (workspace.active === 'compositor') return true;
  return target.type === 'composition-layer' && target.timeline && target.layerId === id;
}

function previewLayers({ program, queue }: State): readonly CompositeLayer[] {
  if (program.liveTabMode === 'layer') return program.liveLayerDraftLayers;
  return selectedCue(queue).composition?.layers ?? [];
}

/** The copy that `updateEditedLayer` changes. */
export function editedLayer(state: State, id: string): CompositeLayer | undefined {
  return (isOnTimeline(state, id) ? state.compositor.layers : previewLayers(state)).find((layer) => layer.id === id);
}

/** Changes a layer of what Preview shows: of the layer stack, or of the selected cue. */
export const updatePreviewLayer: Patch = (state, moment, id, fields) => {
  if (state.program.liveTabMode === 'layer') return updateLiveLayer(state, moment, id, fields);
  const cue = withCueLayers(selectedCue(state.queue), (layer) => (layer.id === id ? { ...layer, ...fields } : layer));
  return patchSelectedCue(state, moment, cue);
};

export const updateEditedLayer: Patch = (state, moment, id, fields) => {
  return (isOnTimeline(state, id) ? updateCompositeLayer : updatePreviewLayer)(state, moment, id, fields);
};

export const applyTitleTemplate: Operation<[id: string, template: TitleTemplate]> = (state, moment, id, template) => {
  const { liveTabMode, liveLayerDuration } = state.program;
  const duration = liveTabMode === 'layer' ? liveLayerDuration : templateDuration(template);
  return {
    ...updateEditedLayer(state, moment, id, titleTemplatePatch(template, duration, moment.newId)),
    say: `${template.name} applied to layer preview`,
  };
};
