import { type ProceduralBackgroundPreset, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import type { Operation, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { guestDeviceId } from '../../streaming/model/guests.ts';
import type { VideoDevice } from '../../video/model/video-device.ts';
import { isVideoAsset, type LiveBackgroundSelection, type UserAsset } from '../model/live-background.ts';
import type { ProceduralParams } from '../model/procedural.ts';
import type { ProgramSlice } from '../model/program-state.ts';
import { changeProgram } from './change-program.ts';

// The background changes on Program at once, without a TAKE.

type Choice = Partial<LiveBackgroundSelection> & Pick<LiveBackgroundSelection, 'mode'>;

/** With that of the camera that is the background now. */
function cameraLooks({ program }: State, background: LiveBackgroundSelection): ProgramSlice['cameraLooks'] {
  const { mode, deviceId, removal, colorGrade } = background;
  if (mode !== 'camera' || !deviceId) return program.cameraLooks;
  return { ...program.cameraLooks, [deviceId]: { ...(removal && { removal }), ...(colorGrade && { colorGrade }) } };
}

/** Another picture: grade, key and device of the one before it go. Its pattern stays known, to return to. */
function choose(state: State, choice: Choice, say: string): Outcome {
  const { liveBackgroundSelection: before } = state.program;
  const looks = cameraLooks(state, before);
  const look = choice.mode === 'camera' ? looks[choice.deviceId ?? ''] : {};
  const { presetId, params } = before;
  const liveBackgroundSelection = { presetId, params, ...choice, ...look };
  return changeProgram(state, { cameraLooks: looks, liveBackgroundSelection }, say);
}

/** The same picture, treated otherwise. */
function treat(state: State, part: Partial<LiveBackgroundSelection>): Outcome {
  const liveBackgroundSelection = { ...state.program.liveBackgroundSelection, ...part };
  return changeProgram(state, { cameraLooks: cameraLooks(state, liveBackgroundSelection), liveBackgroundSelection });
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
