import { type ProceduralBackgroundPreset, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import type { Operation, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { guestDeviceId } from '../../streaming/model/guests.ts';
import type { VideoDevice } from '../../video/model/video-device.ts';
import { isVideoAsset, type LiveBackgroundSelection, type UserAsset } from '../model/live-background.ts';
import type { ProceduralParams } from '../model/procedural.ts';
import { changeProgram } from './change-program.ts';

// The background changes on Program at once, without a TAKE.

function choose(state: State, part: Partial<LiveBackgroundSelection>, say?: string): Outcome {
  return changeProgram(state, { liveBackgroundSelection: { ...state.program.liveBackgroundSelection, ...part } }, say);
}

export const showBackgroundCategory: Operation<[category: string]> = (state, _, liveBackgroundCategory) =>
  changeProgram(state, { liveBackgroundCategory });

export const chooseBackgroundPreset: Operation<[preset: ProceduralBackgroundPreset]> = (state, _, preset) =>
  choose(
    { ...state, program: { ...state.program, liveBackgroundCategory: preset.category } },
    { mode: 'procedural', presetId: preset.id, params: proceduralShaderParams(preset) },
    `${preset.name} set as Program background`,
  );

export const setBackgroundParams: Operation<[part: Partial<ProceduralParams>]> = (state, _, part) =>
  choose(state, { params: { ...state.program.liveBackgroundSelection.params, ...part } });

export const treatBackground: Operation<[part: Pick<LiveBackgroundSelection, 'colorGrade' | 'removal'>]> = (
  state,
  _,
  part,
) => choose(state, part);

export const restoreProceduralBackground: Operation = (state) =>
  choose(state, { mode: 'procedural' }, 'Procedural live background restored');

export const chooseCameraBackground: Operation<[device: VideoDevice]> = (state, _, { deviceId, label }) =>
  choose(
    state,
    { mode: 'camera', deviceId, deviceLabel: label || 'Camera Feed' },
    `${label || 'Camera'} selected as background`,
  );

/** A guest brings a key of their own: that of the camera before them goes. */
export const chooseGuestBackground: Operation<[guestId: string, name: string]> = (state, _, guestId, name) =>
  choose(
    state,
    { mode: 'guest', deviceId: guestDeviceId(guestId), deviceLabel: name, removal: undefined },
    `${name} selected as video background / audio remains in the mixer`,
  );

export const setLiveVideoBackground: Operation<[asset: UserAsset]> = (state, _, asset) =>
  isVideoAsset(asset)
    ? choose(state, { mode: 'user-video', asset }, `${asset.name} set as live video background`)
    : { say: 'Choose a video upload for the live background' };
