import { isListOf, isOneOf, isRecordOf, isText } from '../../../shared/check.ts';
import { type AudioChannel, isAudioChannel, usualChannels } from './channel.ts';
import { type AudioMaster, defaultAudioMaster, isAudioMaster } from './master.ts';
import { type AudioRouting, emptyRouting } from './routing.ts';

/** A saved setting of the whole mixer. */
export type AudioScene = {
  readonly id: string;
  readonly name: string;
  /** ISO 8601. */
  readonly createdAt: string;
  readonly channels: readonly AudioChannel[];
  readonly master: AudioMaster;
};

export type MixerState = {
  readonly channels: readonly AudioChannel[];
  readonly master: AudioMaster;
  /** As the sound engine holds it. */
  readonly routing: AudioRouting;
  /** Newest first. */
  readonly scenes: readonly AudioScene[];
  readonly running: boolean;
  /** The sound engine's last word. */
  readonly status: string;
  /** The multitrack recorder: whether it is at work, and the channels on which it plays a take back. */
  readonly take: { readonly recording: boolean; readonly playbackIds: readonly string[] };
  readonly songPanelOpen: boolean;
  /** The stereo input is captured, beside the mixer. */
  readonly stereoActive: boolean;
  readonly inputDevices: readonly { readonly deviceId: string; readonly label: string }[];
  /** Device ids; empty for the system's usual one. */
  readonly inputDeviceId: string;
  readonly stereoDeviceId: string;
  readonly hardwareInputs: number;
  readonly hardwareOutputs: number;
  readonly selectedChannelId: string;
  readonly viewMode: 'compact' | 'expanded';
  readonly sceneName: string;
  /** The strips that a controller reaches: its bank, counted from 0, of so many. */
  readonly midiBank: number;
  readonly midiWidth: number;
};

export const isAudioScene = isRecordOf<AudioScene>({
  id: isText,
  name: isText,
  createdAt: isText,
  channels: isListOf(isAudioChannel),
  master: isAudioMaster,
});

export const isViewMode = isOneOf(['compact', 'expanded']);

export const initialMixer: MixerState = {
  channels: usualChannels,
  master: defaultAudioMaster,
  routing: emptyRouting(),
  scenes: [],
  running: false,
  status: 'Audio engine idle',
  take: { recording: false, playbackIds: [] },
  songPanelOpen: false,
  stereoActive: false,
  inputDevices: [],
  inputDeviceId: '',
  stereoDeviceId: '',
  hardwareInputs: 2,
  hardwareOutputs: 2,
  selectedChannelId: 'audio-channel-1',
  viewMode: 'compact',
  sceneName: 'Sunday Worship',
  midiBank: 0,
  midiWidth: 8,
};

export const isTakeActive = ({ take }: MixerState): boolean => take.recording || take.playbackIds.length > 0;
