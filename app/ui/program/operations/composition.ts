import type { CompositorState } from '../../compositor/model/compositor-state.ts';
import { endOf, layerOf } from '../../compositor/model/timeline.ts';
import { withRoomUntil } from '../../compositor/model/timeline-length.ts';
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

/** One that lasts longer by it makes the timeline longer, as a new one does. */
export const updateCompositeLayer: Operation<[id: string, fields: Partial<CompositeLayer>]> = (
  state,
  _,
  id,
  fields,
) => {
  const layer = layerOf(state.compositor, id);
  if (!layer) return {};
  const changed = { ...layer, ...fields };
  const compositor = withRoomUntil(state.compositor, endOf(changed));
  return { state: withLayerReplaced({ ...state, compositor }, id, changed) };
};
