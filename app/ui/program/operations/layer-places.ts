import type { Cue } from '../../queue/model/cue.ts';
import { activeCues, withActiveCues } from '../../queue/model/playlists.ts';
import type { State } from '../../state.ts';
import type { CompositeLayer } from '../model/layer.ts';

// The same layer can stand in six places at once, always under the same id: three in which it is being prepared, and
// three that an audience sees.

export type LayerChange = (layer: CompositeLayer) => CompositeLayer;

export function withCueLayers(cue: Cue, change: LayerChange): Cue {
  const { composition } = cue;
  return composition ? { ...cue, composition: { ...composition, layers: composition.layers.map(change) } } : cue;
}

/** The layer preview, the compositor, and the cues of the active playlist. */
export function withPreparedLayers(state: State, change: LayerChange): State {
  const { compositor, program, queue } = state;
  return {
    ...state,
    program: { ...program, liveLayerDraftLayers: program.liveLayerDraftLayers.map(change) },
    compositor: { ...compositor, layers: compositor.layers.map(change) },
    queue: withActiveCues(
      queue,
      activeCues(queue).map((cue) => withCueLayers(cue, change)),
    ),
  };
}

/**
 * The layers on Program, the cue on Program, and what outputs keep for themselves. The last TAKE knows of it: what has
 * changed on both sides is no reason for another.
 */
export function withLayersOnAir(state: State, change: LayerChange): State {
  const { outputs, program } = state;
  const channels = outputs.channels.map((channel) => {
    const { content } = channel;
    return content ? { ...channel, content: { ...content, cue: withCueLayers(content.cue, change) } } : channel;
  });
  return {
    ...state,
    program: {
      ...program,
      liveLayerProgramLayers: program.liveLayerProgramLayers.map(change),
      liveCue: withCueLayers(program.liveCue, change),
      lastTake: program.lastTake && { ...program.lastTake, cue: withCueLayers(program.lastTake.cue, change) },
    },
    outputs: { ...outputs, channels },
  };
}

/** Every copy of every layer. Playlists that are not in front count too: they may be again in a moment. */
export function allLayers({ compositor, outputs, program, queue }: State): readonly CompositeLayer[] {
  const cues = [
    program.liveCue,
    ...queue.playlists.flatMap((playlist) => playlist.cues),
    ...outputs.channels.flatMap(({ content }) => content?.cue ?? []),
  ];
  return [
    ...program.liveLayerDraftLayers,
    ...program.liveLayerProgramLayers,
    ...compositor.layers,
    ...cues.flatMap((cue) => cue.composition?.layers ?? []),
  ];
}
