import { cueOnAir } from '../../program/model/on-air.ts';
import type { Operation } from '../../shell/operation.ts';
import type { LayerStackEntry, SceneMacro } from '../model/layer-stack.ts';
import { activeCues, selectedCue, withCueSelected } from '../model/playlists.ts';

/**
 * Puts the macro's cue on both monitors at once, without a TAKE, and switches the layer stack to fit. What was on Program
 * before can be taken again. In layer mode neither monitor shows a cue.
 */
export const fireSceneMacro: Operation<[macro: SceneMacro]> = (state, { now }, macro) => {
  const { program, queue } = state;
  if (program.liveTabMode === 'layer') return { say: 'Switch to Playlist first' };
  const cues = activeCues(queue);
  const cue = cues.find(({ id }) => id === macro.cueId) ?? cues[0];
  if (!cue) return {};
  const line = cue.id === program.liveCue.id ? program.liveSongLineOffset : 0;
  return {
    state: {
      ...state,
      queue: {
        ...withCueSelected(queue, cue.id),
        lastSelectedCue: selectedCue(queue),
        layerStack: queue.layerStack.map((entry) => ({ ...entry, enabled: macro.layers.includes(entry.id) })),
      },
      program: {
        ...program,
        ...cueOnAir(state, cue, now, line),
        blackout: false,
        graphicsCleared: false,
        lastTake: null,
      },
    },
    say: `${macro.label} macro fired`,
  };
};

const changeEntry = (
  stack: readonly LayerStackEntry[],
  id: string,
  change: (entry: LayerStackEntry) => Partial<LayerStackEntry>,
): readonly LayerStackEntry[] => stack.map((entry) => (entry.id === id ? { ...entry, ...change(entry) } : entry));

export const toggleLayerStackEntry: Operation<[id: string]> = (state, _, id) => {
  const layerStack = changeEntry(state.queue.layerStack, id, ({ enabled }) => ({ enabled: !enabled }));
  return { state: { ...state, queue: { ...state.queue, layerStack } }, say: 'Layer stack updated' };
};

export const patchLayerStackEntry: Operation<[id: string, patch: Partial<LayerStackEntry>]> = (state, _, id, patch) => {
  const layerStack = changeEntry(state.queue.layerStack, id, () => patch);
  return { state: { ...state, queue: { ...state.queue, layerStack } }, say: 'Live layer updated' };
};

export const soloLayerStackEntry: Operation<[id: string]> = (state, _, id) => {
  const layerStack = state.queue.layerStack.map((entry) => ({ ...entry, enabled: entry.id === id }));
  return { state: { ...state, queue: { ...state.queue, layerStack } } };
};
