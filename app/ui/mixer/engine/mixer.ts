import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { AudioChannel } from '../model/channel.ts';
import type { AudioMaster } from '../model/master.ts';
import type { AudioRouting } from '../model/routing.ts';
import { changeMixer } from '../operations/change-mixer.ts';

/** The points of a channel's strip that others connect to, in the order in which sound passes them. */
export type ChannelStrip = { readonly patch: AudioNode; readonly liveInput: GainNode; readonly trim: GainNode };

export interface MixerInputRouter {
  /** Fails with a sentence when the channel's device isn't there; the previous input stays. */
  patch(channel: AudioChannel, patchPoint: AudioNode): Promise<void>;
  /** The mix without that guest, who would otherwise hear themselves late. */
  mixMinus(
    guestId: string,
    channels: readonly AudioChannel[],
    strips: ReadonlyMap<string, ChannelStrip>,
    master: AudioMaster,
    routing: AudioRouting,
  ): MediaStream | undefined;
}

/** What exists while the mixer runs. */
export type MixerGraph = {
  readonly context: AudioContext;
  /** By channel id. */
  readonly strips: ReadonlyMap<string, ChannelStrip>;
  readonly router: MixerInputRouter;
  readonly masterStream: MediaStream;
  /** Where the metronome plays into. */
  readonly click?: AudioNode;
};

/** What the sound of the room and the stream runs on. */
export interface Mixer extends Engine {
  readonly graph?: MixerGraph;
  /** There while the stereo input is captured. */
  readonly stereoStream?: MediaStream;
  /** Whether the mixer plays afterwards, with its input from this device. If not, its status says why. */
  startMixer(
    inputDeviceId: string,
    record: { channels: readonly AudioChannel[]; master: AudioMaster },
  ): Promise<boolean>;
  stopMixer(): Promise<void>;
  applyChannelParams(channels: readonly AudioChannel[], master: AudioMaster): void;
  /** Whether the device is captured afterwards. */
  startStereoCapture(deviceId: string): Promise<boolean>;
  stopStereoCapture(): Promise<void>;
}

/** No sound engine is installed: nothing can be started, so there is nothing to stop or to set. */
export const mixerEngine: EngineMaker<Mixer> = (shell) => {
  async function refuse(): Promise<boolean> {
    shell.run(changeMixer, { status: 'This version has no audio engine' });
    return false;
  }
  return {
    startMixer: refuse,
    stopMixer: async () => {},
    applyChannelParams: () => {},
    startStereoCapture: refuse,
    stopStereoCapture: async () => {},
    close: () => {},
  };
};
