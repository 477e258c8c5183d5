import { clamp } from '../../../shared/clamp.ts';
import { updateCompositeLayer, withCompositor } from '../../program/operations/composition.ts';
import { openQuickEdit } from '../../queue/operations/quick-edit.ts';
import type { Operation } from '../../shell/operation.ts';
import type { CompositorState } from '../model/compositor-state.ts';
import { layerOf } from '../model/timeline.ts';

export const changeCompositor: Operation<[part: Partial<CompositorState>]> = (state, _, part) => ({
  state: withCompositor(state, part),
});

export const selectCompositeLayer: Operation<[id: string]> = (state, _, selectedLayerId) => ({
  state: withCompositor(state, { selectedLayerId }),
});

export const quickEditLayer: Operation<[id: string]> = (state, moment, layerId) =>
  openQuickEdit(withCompositor(state, { selectedLayerId: layerId }), moment, {
    type: 'composition-layer',
    layerId,
    timeline: true,
  });

export const toggleCompositeLayer: Operation<[id: string]> = (state, moment, id) => ({
  ...updateCompositeLayer(state, moment, id, { enabled: !layerOf(state.compositor, id)?.enabled }),
  say: 'Composition layer updated',
});

export const deleteCompositeLayer: Operation<[id: string]> = (state, _, id) => {
  const { layers: all, selectedLayerId } = state.compositor;
  const layers = all.filter((layer) => layer.id !== id);
  const next = selectedLayerId === id ? layers[0]?.id : undefined;
  return {
    state: withCompositor(state, { layers, selectedLayerId: next ?? selectedLayerId }),
    say: `${layerOf(state.compositor, id)?.name ?? 'Layer'} deleted`,
  };
};

/** The list is the order of drawing: the first layer lies furthest back. */
export const moveCompositeLayerTo: Operation<[id: string, index: number]> = (state, _, id, index) => {
  const layer = layerOf(state.compositor, id);
  if (!layer) return {};
  const others = state.compositor.layers.filter((other) => other !== layer);
  return { state: withCompositor(state, { layers: others.toSpliced(clamp(index, 0, others.length), 0, layer) }) };
};

export const stepCompositeLayerOrder: Operation<[id: string, step: -1 | 1]> = (state, moment, id, step) => ({
  ...moveCompositeLayerTo(state, moment, id, state.compositor.layers.findIndex((layer) => layer.id === id) + step),
  say: 'Layer order changed',
});
