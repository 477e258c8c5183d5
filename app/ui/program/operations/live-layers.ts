import { openQuickEdit } from '../../queue/operations/quick-edit.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { transportState } from '../model/composition.ts';
import { fitLayerToDuration } from '../model/fit-layer.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { CompositeLayerKind } from '../model/layer-kinds.ts';
import { layerOfKind, sharedScreen } from '../model/new-layer.ts';
import type { LiveMode } from '../model/program-state.ts';
import { changeProgram } from './change-program.ts';
import { withCompositor } from './composition.ts';

// The stack that layer mode prepares. Each of its layers lasts exactly one loop; TAKE copies it to Program.

const withSelected = (state: State, selectedLayerId: string): State => withCompositor(state, { selectedLayerId });

const withDraft = (state: State, liveLayerDraftLayers: readonly CompositeLayer[]): State => ({
  ...state,
  program: { ...state.program, liveLayerDraftLayers },
});

export const setLiveMode: Operation<[mode: LiveMode]> = (state, _, liveTabMode) =>
  changeProgram(state, { liveTabMode }, liveTabMode === 'layer' ? 'Layer mode opened' : 'Playlist mode opened');

export const showLiveLayerPicker: Operation<[open: boolean]> = (state, _, liveLayerPickerOpen) =>
  changeProgram(state, { liveLayerPickerOpen });

/** From anywhere to the choice of a first layer. */
export const beginLiveLayers: Operation = (state) =>
  changeProgram(state, { liveTabMode: 'layer', liveLayerPickerOpen: true });

/** Selects a layer of what Preview shows, and opens Quick Edit on it. */
export const quickEditPreviewLayer: Operation<[id: string]> = (state, moment, layerId) =>
  openQuickEdit(withSelected(state, layerId), moment, { type: 'composition-layer', layerId, timeline: false });

/** The new layer is the selected one afterwards. Asking for a screen to share is left to the caller. */
export const addLiveLayerOfKind: Operation<[kind: CompositeLayerKind, screenCapture?: boolean]> = (
  state,
  moment,
  kind,
  screenCapture = false,
) => {
  const { program } = state;
  const layer: CompositeLayer = {
    ...layerOfKind(kind, moment.newId('live-composite-layer')),
    ...(kind === 'video-feed' && { deviceId: '' }),
    ...(screenCapture && sharedScreen),
    duration: program.liveLayerDuration,
  };
  const liveLayerDraftLayers = [...program.liveLayerDraftLayers, fitLayerToDuration(layer, program.liveLayerDuration)];
  const added = { ...state, program: { ...program, liveLayerDraftLayers, liveLayerPickerOpen: false } };
  return { ...quickEditPreviewLayer(added, moment, layer.id), say: `${layer.name} added to layer preview` };
};

/** Program keeps its loop until the next TAKE. */
export const setLayerModeDuration: Operation<[seconds: number]> = (state, _, seconds) => {
  const length = Number.isFinite(seconds) ? Math.max(1, seconds) : 1;
  const liveLayerDraftLayers = state.program.liveLayerDraftLayers.map((layer) => fitLayerToDuration(layer, length));
  return changeProgram(
    state,
    { liveLayerDuration: length, liveLayerDraftLayers },
    `Layer mode duration set to ${length}s`,
  );
};

export const updateLiveLayer: Operation<[id: string, fields: Partial<CompositeLayer>]> = (state, _, id, fields) => {
  const { liveLayerDraftLayers: layers, liveLayerDuration: loop } = state.program;
  const changed = layers.map((layer) => (layer.id === id ? fitLayerToDuration({ ...layer, ...fields }, loop) : layer));
  return { state: withDraft(state, changed) };
};

export const removeLiveLayer: Operation<[id: string]> = (state, _, id) => {
  const remaining = state.program.liveLayerDraftLayers.filter((layer) => layer.id !== id);
  const next = state.compositor.selectedLayerId === id ? remaining[0] : undefined;
  return {
    state: withDraft(next ? withSelected(state, next.id) : state, remaining),
    say: 'Layer removed from preview',
  };
};

export const swapLiveLayer: Operation<[id: string, step: number]> = (state, _, id, step) => {
  const layers = state.program.liveLayerDraftLayers;
  const index = layers.findIndex((layer) => layer.id === id);
  const [one, other] = [layers[index], layers[index + step]];
  if (!one || !other) return {};
  const swapped = layers.map((layer) => (layer === one ? other : layer === other ? one : layer));
  return { state: withDraft(state, swapped) };
};

/**
 * Both stacks share one transport: Preview and Program play and pause together. It counts on past their loops, which may
 * differ: each of them finds its own moment in it.
 */
export const toggleLayerPlayback: Operation = (state, { now }) => {
  const { liveLayerTransport: transport } = state.program;
  const liveLayerTransport = transportState(transport, !transport.playing, now, Number.POSITIVE_INFINITY);
  return changeProgram(state, { liveLayerTransport });
};

export const restartLayers: Operation = (state, { now }) => {
  const { liveLayerTransport: transport } = state.program;
  return changeProgram(state, {
    liveLayerTransport: transportState(transport, true, now, Number.POSITIVE_INFINITY, true),
  });
};
