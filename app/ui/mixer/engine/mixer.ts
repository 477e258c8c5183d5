import { connectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import { workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { AudioInputDevice } from '../model/devices.ts';
import { audioDevices } from './audio-devices.ts';
import { builtinRack } from './builtin-inserts.ts';
import type { MixerInputRouter } from './input-router.ts';
import type { Inputs } from './inputs.ts';
import { inSeries } from './insert-rack.ts';
import { MixerEngine } from './mixer-engine.ts';
import type { RunningMixer } from './running-mixer.ts';
import { vst3Rack } from './vst3-inserts.ts';
import { openWindowsInput } from './windows-input.ts';

/** What others use of a mixer that runs. */
export type MixerGraph = Pick<RunningMixer, 'context' | 'strips' | 'masterStream' | 'click'> & {
  readonly router: Pick<MixerInputRouter, 'ready' | 'patch' | 'mixMinus'>;
};

/** `silent`: without an input, for a song or a take. `anew`: also an input that is open. */
export type MixerStart = { readonly silent?: boolean; readonly anew?: boolean };

/** What the sound of the room and the stream runs on. */
export interface Mixer extends Engine {
  readonly inputs: Inputs;
  readonly graph?: MixerGraph;
  /** There while the stereo input is captured. */
  readonly stereoStream?: MediaStream;
  /** Hears of a new stereo stream before the last one ends. Ends with the returned function. */
  watchStereoStream(listener: () => void): () => void;
  /**
   * By the operator. Whether the mixer plays afterwards, with its input from this device, or else the chosen one. If not,
   * its status says why. One that runs already changes only its input, and none that is open is opened again.
   */
  startMixer(inputDeviceId?: string, how?: MixerStart): Promise<boolean>;
  /**
   * For whatever needs the microphones: opens the main input, unless it is open or the operator has closed it. Whether the
   * mixer runs afterwards.
   */
  ensureMixer(): Promise<boolean>;
  stopMixer(): Promise<void>;
  /** Stops as well, but a song plays on. */
  closeInputs(): void;
  /** Makes strips, inputs and routes what the state says. */
  reconcileMixerGraph(): void;
  /** Both ask for the microphone, and give nothing when they fail. */
  detectAudioDevices(): Promise<readonly AudioInputDevice[] | undefined>;
  detectStereoInputs(): Promise<readonly AudioInputDevice[] | undefined>;
  /** Whether the device is captured afterwards. */
  startStereoCapture(deviceId: string): Promise<boolean>;
  stopStereoCapture(): Promise<void>;
}

export const mixerEngine: EngineMaker<MixerEngine> = (shell, services, engines) =>
  new MixerEngine(shell, {
    devices: engines.get(audioDevices),
    prefs: engines.get(connectionDevicePrefs),
    rack: inSeries([engines.get(builtinRack), engines.get(vst3Rack)]),
    openNativeInput: (...wish) => openWindowsInput(services, ...wish),
    amend: (finding) => engines.get(workspaceUndo).amend(finding),
  });
