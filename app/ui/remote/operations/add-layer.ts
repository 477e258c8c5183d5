import type { CompositeLayer } from '../../program/model/layer.ts';
import { withCompositor } from '../../program/operations/composition.ts';
import type { State } from '../../state.ts';

/** Seconds that a layer from a phone lasts. */
export const remoteLayerDuration = ({ program }: State): number => Math.max(30, program.liveLayerDuration);

/** On top of the layer preview. A background goes beneath it, and is the only one that shows. */
export function withLayerAdded(state: State, layer: CompositeLayer): State {
  const layers = state.program.liveLayerDraftLayers;
  if (layers.some(({ id }) => id === layer.id)) return state;
  const liveLayerDraftLayers =
    layer.kind === 'background'
      ? [layer, ...layers.map((one) => (one.kind === 'background' ? { ...one, enabled: false } : one))]
      : [...layers, layer];
  return { ...state, program: { ...state.program, liveLayerDraftLayers } };
}

/** Quick Edit stays as it is: the operator may be typing in it. */
export const withLayerAddedAndSelected = (state: State, layer: CompositeLayer): State =>
  withCompositor(withLayerAdded(state, layer), { selectedLayerId: layer.id });
