import type { Operation } from '../../shell/operation.ts';
import type { VideoDevice } from '../../video/model/video-device.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { type LayerPlace, updateLayerIn } from './edited-layer.ts';

/** The first camera becomes that of layers which name none, unless one was chosen before. */
export const offerActiveCamera: Operation<[devices: readonly VideoDevice[]]> = (state, _, [first]) =>
  first && !state.compositor.activeDeviceId
    ? { state: { ...state, compositor: { ...state.compositor, activeDeviceId: first.deviceId } } }
    : {};

/** Gives a layer without a camera one that no other layer shows, if there is one. */
export const giveLayerCamera: Operation<[place: LayerPlace, layer: CompositeLayer, devices: readonly VideoDevice[]]> = (
  state,
  moment,
  place,
  layer,
  devices,
) => {
  const used = new Set([...state.program.liveLayerDraftLayers, ...state.compositor.layers].map((one) => one.deviceId));
  const device = devices.find(({ deviceId }) => !used.has(deviceId)) ?? devices[0];
  if (layer.deviceId || !device) return {};
  return {
    ...updateLayerIn(state, moment, place, layer.id, { deviceId: device.deviceId }),
    say: `${layer.name}: ${device.label || 'camera'} selected`,
  };
};
