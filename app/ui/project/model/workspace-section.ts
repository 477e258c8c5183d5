import { isFlag, isListOf, isOneOf, isRecordOf, isText, isWithin } from '../../../shared/check.ts';
import { asRecord, isRecord, type Loose } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { type Renewable, type Renewal, recordRenewal } from '../../../shared/renewal.ts';
import {
  type AudioChannel,
  defaultAudioChannel,
  isAudioChannel,
  isInputIndex,
  MOST_CHANNELS,
} from '../../mixer/model/channel.ts';
import { type AudioMaster, defaultAudioMaster, isAudioMaster } from '../../mixer/model/master.ts';
import { type AudioScene, isAudioScene } from '../../mixer/model/mixer-state.ts';
import { validateShapeAgainstTemplate } from '../../shell/model/global-snapshot.ts';
import type { ProjectData, WorkspaceSettings } from '../../shell/model/project-keys.ts';
import { isPanelPlacement, type PanelPlacement } from '../../shell/model/workspace.ts';
import {
  defaultStreamAudioSettings,
  isStreamAudioSettings,
  LONGEST_DELAY_MS,
  type StreamAudioSettings,
} from '../../streaming/model/stream-audio.ts';
import { validateGradeContainer } from '../../video/model/color-grade.ts';
import { validateMasterEffects } from '../../video/model/master-effects.ts';

/** The sound, as a snapshot holds it. */
export type WorkspaceAudio = {
  readonly channels: readonly AudioChannel[];
  readonly master: AudioMaster;
  readonly scenes: readonly AudioScene[];
  readonly processing: StreamAudioSettings;
  /** The mixer played. */
  readonly running: boolean;
  /** The stereo input was captured. */
  readonly stereoActive: boolean;
};

/** The workspace's own part of a snapshot. */
export type WorkspaceSection = {
  /** Without stream keys: those stay on this computer. */
  readonly core: ProjectData;
  readonly audio: WorkspaceAudio;
  readonly settings: WorkspaceSettings;
  readonly panelLayout: readonly PanelPlacement[];
};

const hasSections = isRecordOf<{ core: Loose; settings: Loose; audio: Loose; panelLayout: readonly PanelPlacement[] }>({
  core: isRecord,
  settings: isRecord,
  audio: isRecord,
  panelLayout: isListOf(isPanelPlacement),
});

const isWorkspaceAudio = isRecordOf<WorkspaceAudio>({
  channels: isListOf(isAudioChannel),
  master: isAudioMaster,
  scenes: isListOf(isAudioScene),
  processing: isStreamAudioSettings,
  running: isFlag,
  stereoActive: isFlag,
});

/** What an older section lacks. `core`, `settings`: what their values lack. */
export const sectionRenewal = (core: Renewable, settings: Renewable): Renewal | undefined =>
  recordRenewal({}, { core, settings, audio: isWorkspaceAudio, panelLayout: isListOf(isPanelPlacement) });

/** Fails with a sentence for the operator, the first that applies. */
export function validateWorkspaceSection(section: unknown): void {
  if (!hasSections(section)) throw new Refusal('Global workspace snapshot is invalid');
  const { core, settings, audio } = section;
  const { channels, master, scenes, processing } = audio;
  const sound =
    [core.playlists, core.compositeLayers, core.libraryItems, scenes].every(Array.isArray) &&
    Array.isArray(channels) &&
    channels.length > 0 &&
    channels.length <= MOST_CHANNELS &&
    isRecord(master) &&
    isRecord(processing);
  if (!sound) throw new Refusal('Global workspace snapshot is invalid');

  validateGradeContainer(core);
  for (const effects of [core.previewMasterEffects, core.programMasterEffects]) {
    if (effects !== undefined && effects !== null) validateMasterEffects(effects);
  }
  validateShapeAgainstTemplate(channels, [defaultAudioChannel(0)], 'audio channels');
  validateShapeAgainstTemplate(master, defaultAudioMaster, 'audio master');
  validateShapeAgainstTemplate(processing, defaultStreamAudioSettings, 'stream processing');
  if (!isWithin(0, LONGEST_DELAY_MS)(processing.delayMs)) throw new Refusal('Invalid stream audio delay');

  const ids = new Set<unknown>();
  for (const channel of channels.map(asRecord)) {
    if (ids.has(channel.id) || !isSnapshotChannel(channel)) {
      throw new Refusal('Invalid audio channel in global snapshot');
    }
    ids.add(channel.id);
  }
  const { audioSource } = asRecord(core.streamingSettings);
  if (!Number.isFinite(master.fader) || !isOneOf(['master-bus', 'stereo-input'])(audioSource)) {
    throw new Refusal('Invalid master or stream audio settings');
  }
  const { outputChannels, selectedAudioDeviceId, liveStereoCaptureDeviceId } = settings;
  if (!Array.isArray(outputChannels) || !isText(selectedAudioDeviceId) || !isText(liveStereoCaptureDeviceId)) {
    throw new Refusal('Invalid input/output routing');
  }
}

function isSnapshotChannel({ id, eq, compressor, gate, fader, gain, inputIndex, mode, mute, armed }: Loose): boolean {
  return (
    isText(id) &&
    Array.isArray(eq) &&
    isRecord(compressor) &&
    isRecord(gate) &&
    isWithin(0, 1.25)(fader) &&
    Number.isFinite(gain) &&
    isInputIndex(inputIndex) &&
    isOneOf(['mono', 'stereo'])(mode) &&
    isFlag(mute) &&
    isFlag(armed)
  );
}
