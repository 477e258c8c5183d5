import type { CompositeLayer } from '../../program/model/layer.ts';
import { aloneOnPicture, layerOfKind } from '../../program/model/new-layer.ts';
import { withCompositor } from '../../program/operations/composition.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { activeCues } from '../../queue/model/playlists.ts';
import { addCueToPlaylist } from '../../queue/operations/cues.ts';
import type { Operation } from '../../shell/operation.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { timelineExtent } from '../model/timeline.ts';

/** Two versions of a composition have the same name and length, and one of them is meant. */
function freeTitle(cues: readonly Cue[], name: string, count = 1): string {
  const title = count === 1 ? name : `${name} ${count}`;
  return cues.some((cue) => cue.title === title) ? freeTitle(cues, name, count + 1) : title;
}

/** The composition becomes a cue in Preview. Later edits on the table don't reach it. */
export const sendCompositionToPlaylist: Operation = (state, moment) => {
  const { compositor } = state;
  const { activeDeviceId, looping: loop } = compositor;
  const name = compositor.name.trim() || 'Untitled Composition';
  const duration = timelineExtent(compositor);
  const layers = compositor.layers
    .filter((layer) => layer.enabled)
    // Copies of their own: a press in the Compositor tells them from its layers.
    .map((layer) => ({
      ...layer,
      ...(layer.kind === 'video-feed' && !layer.deviceId && { deviceId: activeDeviceId }),
    }));
  const sent = addCueToPlaylist(state, moment, {
    type: 'media',
    title: freeTitle(activeCues(state.queue), name),
    content: 'Visual composition',
    reference: `${duration}s composite / ${layers.length} layers / ${loop ? 'loop' : 'no loop'}`,
    composition: { name, layers: aloneOnPicture(layers), duration, loop, activeDeviceId },
  });
  return {
    ...changeWorkspace(sent.state ?? state, { active: 'live' }),
    say: `${compositor.name || 'Composition'} sent to Playlist`,
  };
};

export const sendPtzCameraToPreview: Operation<[camera: { readonly deviceId: string; readonly label: string }]> = (
  state,
  moment,
  { deviceId, label },
) => {
  const { program } = state;
  const name = label || 'PTZ camera';
  const content = 'Camera feed';
  const duration = program.liveLayerDuration;
  const layer: CompositeLayer = {
    ...layerOfKind('video-feed', moment.newId('ptz-preview')),
    name,
    content,
    deviceId,
    duration,
  };
  const say = 'PTZ camera loaded in Live Preview; Take separately';
  if (program.liveTabMode === 'layer') {
    const stacked = {
      ...state,
      program: { ...program, liveLayerDraftLayers: aloneOnPicture([...program.liveLayerDraftLayers, layer]) },
    };
    return { state: withCompositor(stacked, { selectedLayerId: layer.id }), say };
  }
  const composition = { name, layers: aloneOnPicture([layer]), duration, loop: true, activeDeviceId: deviceId };
  return {
    ...addCueToPlaylist(state, moment, { type: 'media', title: name, content, reference: 'PTZ camera', composition }),
    say,
  };
};
