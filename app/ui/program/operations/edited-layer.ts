import { steady } from '../../../shared/keep.ts';
import { templateDuration, titleTemplatePatch } from '../../compositor/model/title-layers.ts';
import type { TitleTemplate } from '../../library/model/title-templates.ts';
import { activeCues, selectedCue } from '../../queue/model/playlists.ts';
import { updateActivePlaylistCues } from '../../queue/operations/cues.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { updateCompositeLayer } from './composition.ts';
import { updateLiveLayer } from './live-layers.ts';

/** Where a layer is being prepared: each place has a copy of its own, under the same id. */
export type LayerPlace =
  { readonly in: 'compositor' } | { readonly in: 'layer-mode' } | { readonly in: 'cue'; readonly cueId: string };

/** An editor changes the copy that its workspace shows: the Compositor's there, everywhere else what is in Preview. */
export const placeInSight = steady(({ program, queue, workspace }: State): LayerPlace => {
  if (workspace.active === 'compositor') return { in: 'compositor' };
  return program.liveTabMode === 'layer' ? { in: 'layer-mode' } : { in: 'cue', cueId: selectedCue(queue).id };
});

function layersIn({ compositor, program, queue }: State, place: LayerPlace): readonly CompositeLayer[] {
  if (place.in === 'compositor') return compositor.layers;
  if (place.in === 'layer-mode') return program.liveLayerDraftLayers;
  return activeCues(queue).find(({ id }) => id === place.cueId)?.composition?.layers ?? [];
}

export const layerIn = (state: State, place: LayerPlace, id: string): CompositeLayer | undefined =>
  layersIn(state, place).find((layer) => layer.id === id);

/** With other layers in a cue's composition. */
export const changeCueLayers: Operation<
  [cueId: string, change: (layers: readonly CompositeLayer[]) => readonly CompositeLayer[]]
> = (state, moment, cueId, change) =>
  updateActivePlaylistCues(state, moment, (cues) =>
    cues.map((cue) => {
      const { composition, id } = cue;
      if (id !== cueId || !composition) return cue;
      return { ...cue, composition: { ...composition, layers: change(composition.layers) } };
    }),
  );

export const updateLayerIn: Operation<[place: LayerPlace, id: string, fields: Partial<CompositeLayer>]> = (
  state,
  moment,
  place,
  id,
  fields,
) => {
  if (place.in === 'compositor') return updateCompositeLayer(state, moment, id, fields);
  if (place.in === 'layer-mode') return updateLiveLayer(state, moment, id, fields);
  return changeCueLayers(state, moment, place.cueId, (layers) =>
    layers.map((layer) => (layer.id === id ? { ...layer, ...fields } : layer)),
  );
};

export const applyTitleTemplate: Operation<[place: LayerPlace, id: string, template: TitleTemplate]> = (
  state,
  moment,
  place,
  id,
  template,
) => {
  const { liveTabMode, liveLayerDuration } = state.program;
  const duration = liveTabMode === 'layer' ? liveLayerDuration : templateDuration(template);
  return {
    ...updateLayerIn(state, moment, place, id, titleTemplatePatch(template, duration, moment.newId)),
    say: `${template.name} applied to layer preview`,
  };
};
