import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { AudioChannel } from '../model/channel.ts';
import type { AudioMaster } from '../model/master.ts';

/** What the sound of the room and the stream runs on. */
export interface Mixer extends Engine {
  /** Whether the mixer plays afterwards, with its input from this device. */
  startMixer(
    inputDeviceId: string,
    record: { channels: readonly AudioChannel[]; master: AudioMaster },
  ): Promise<boolean>;
  stopMixer(): Promise<void>;
  /** Connects the channel's input. Fails when its device isn't there; the previous one stays. */
  patchChannelInput(channel: AudioChannel): Promise<void>;
  applyChannelParams(channels: readonly AudioChannel[], master: AudioMaster): void;
  /** Whether the device is captured afterwards. */
  startStereoCapture(deviceId: string): Promise<boolean>;
  stopStereoCapture(): Promise<void>;
}

/** No sound engine is installed: nothing can be started, so there is nothing to stop or to patch. */
const silent: Mixer = {
  startMixer: async () => false,
  stopMixer: async () => {},
  patchChannelInput: async () => {},
  applyChannelParams: () => {},
  startStereoCapture: async () => false,
  stopStereoCapture: async () => {},
  close: () => {},
};

export const mixerEngine: EngineMaker<Mixer> = () => silent;
