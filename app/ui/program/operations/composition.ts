import type { CompositorState } from '../../compositor/model/compositor-state.ts';
import { layerOf } from '../../compositor/model/timeline.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { CompositeLayer } from '../model/layer.ts';

export function withCompositor(state: State, part: Partial<CompositorState>): State {
  const { compositor } = state;
  const { selectedLayerId = compositor.selectedLayerId } = part;
  const left =
    selectedLayerId === compositor.selectedLayerId ? undefined : layerOf(compositor, compositor.selectedLayerId);
  return { ...state, compositor: { ...compositor, lastLayerId: left?.id ?? compositor.lastLayerId, ...part } };
}

/** With these layers in the place of that one. */
export const withLayerReplaced = (state: State, id: string, ...layers: readonly CompositeLayer[]): State =>
  withCompositor(state, { layers: state.compositor.layers.flatMap((layer) => (layer.id === id ? layers : layer)) });

export const updateCompositeLayer: Operation<[id: string, fields: Partial<CompositeLayer>]> = (
  state,
  _,
  id,
  fields,
) => {
  const layer = layerOf(state.compositor, id);
  return layer ? { state: withLayerReplaced(state, id, { ...layer, ...fields }) } : {};
};
