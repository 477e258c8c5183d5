import { copyOf } from '../../compositor/model/clip.ts';
import { selectCompositeLayer } from '../../compositor/operations/layers.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { changeCueLayers } from '../../program/operations/edited-layer.ts';
import { openQuickEdit } from '../../queue/operations/quick-edit.ts';
import type { Operation } from '../../shell/operation.ts';

type CueLayerOperation = Operation<[cueId: string, layer: CompositeLayer]>;

// The composition that a cue was sent from has layers of the same ids. It stays as it is.

export const duplicateCueLayer: CueLayerOperation = (state, moment, cueId, layer) => {
  const copy = { ...copyOf(layer, moment.newId('layer-copy')), name: `${layer.name} Copy` };
  const changed = changeCueLayers(state, moment, cueId, (layers) => [...layers, copy]).state ?? state;
  return { ...selectCompositeLayer(changed, moment, copy.id), say: `${layer.name} duplicated` };
};

export const deleteCueLayer: CueLayerOperation = (state, moment, cueId, { id, name }) => ({
  ...changeCueLayers(state, moment, cueId, (layers) => layers.filter((layer) => layer.id !== id)),
  say: `${name} deleted`,
});

export const quickEditCueLayer: Operation<[id: string]> = (state, moment, layerId) => {
  const selected = selectCompositeLayer(state, moment, layerId).state ?? state;
  const ofCue = state.program.liveTabMode === 'layer';
  return openQuickEdit(selected, moment, { type: 'composition-layer', layerId, timeline: false, ofCue });
};
