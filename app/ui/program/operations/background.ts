import { type ProceduralBackgroundPreset, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import type { Operation, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { guestDeviceId } from '../../streaming/model/guests.ts';
import type { VideoDevice } from '../../video/model/video-device.ts';
import { isVideoAsset, type LiveBackgroundSelection, type UserAsset } from '../model/live-background.ts';
import type { ProceduralParams } from '../model/procedural.ts';
import { changeProgram } from './change-program.ts';

// The background changes on Program at once, without a TAKE.

type Choice = Partial<LiveBackgroundSelection> & Pick<LiveBackgroundSelection, 'mode'>;

/** Another picture: grade, key and device of the one before it go. Its pattern stays known, to return to. */
function choose(state: State, choice: Choice, say: string): Outcome {
  const { presetId, params } = state.program.liveBackgroundSelection;
  return changeProgram(state, { liveBackgroundSelection: { presetId, params, ...choice } }, say);
}

/** The same picture, treated otherwise. */
function treat(state: State, part: Partial<LiveBackgroundSelection>): Outcome {
  return changeProgram(state, { liveBackgroundSelection: { ...state.program.liveBackgroundSelection, ...part } });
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
  treat(state, { params: { ...state.program.liveBackgroundSelection.params, ...part } });

export const treatBackground: Operation<[part: Pick<LiveBackgroundSelection, 'colorGrade' | 'removal'>]> = (
  state,
  _,
  part,
) => treat(state, part);

export const restoreProceduralBackground: Operation = (state) =>
  choose(state, { mode: 'procedural' }, 'Procedural live background restored');

export const chooseCameraBackground: Operation<[device: VideoDevice]> = (state, _, { deviceId, label }) =>
  choose(
    state,
    { mode: 'camera', deviceId, deviceLabel: label || 'Camera Feed' },
    `${label || 'Camera'} selected as background`,
  );

export const chooseGuestBackground: Operation<[guestId: string, name: string]> = (state, _, guestId, name) =>
  choose(
    state,
    { mode: 'guest', deviceId: guestDeviceId(guestId), deviceLabel: name },
    `${name} selected as video background / audio remains in the mixer`,
  );

export const setLiveVideoBackground: Operation<[asset: UserAsset]> = (state, _, asset) =>
  isVideoAsset(asset)
    ? choose(state, { mode: 'user-video', asset }, `${asset.name} set as live video background`)
    : { say: 'Choose a video upload for the live background' };
