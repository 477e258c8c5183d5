import {
  isFlag,
  isNumber,
  isOneOf,
  isOptional,
  isRecordLike,
  isRecordOf,
  isText,
  isWithin,
} from '../../../shared/check.ts';
import { sameContent } from '../../../shared/keep.ts';
import { type BackgroundRemovalSettings, isBackgroundRemoval } from '../../video/model/background-removal.ts';
import { type ColorGrade, isGradeFrame } from '../../video/model/color-grade.ts';
import { isLut, type Lut3D } from '../../video/model/lut.ts';
import { type EncoderPresetId, encoderPresetIds } from './encoder-presets.ts';

/** How the stream and the local recording are made. */
export type StreamingSettings = {
  /** `corvellan`: the desktop's own encoder; `internal-preview`: the browser's recorder. */
  readonly encoder: 'corvellan' | 'internal-preview' | 'obs' | 'hardware' | 'cloud';
  readonly encoderEngine: 'ffmpeg' | 'gstreamer';
  readonly encoderPreset: EncoderPresetId;
  readonly outputSource: 'program';
  /** Absent: Program. */
  readonly videoSource?: 'program' | 'camera';
  /** The direct camera, with its look. */
  readonly cameraDeviceId?: string;
  readonly cameraLut?: Lut3D;
  readonly cameraGrade?: ColorGrade;
  readonly cameraRemoval?: BackgroundRemovalSettings;
  readonly fps: number;
  /** kbit/s. */
  readonly videoBitrate: number;
  readonly audioBitrate: number;
  readonly audioCodec: 'aac' | 'opus' | 'pcm';
  /** Hz. */
  readonly audioSampleRate: 44100 | 48000 | 88200 | 96000;
  readonly audioChannelCount: 1 | 2;
  readonly bitDepth: number;
  /** Samples. */
  readonly audioBufferSize: 64 | 128 | 256 | 512;
  readonly audioSource: 'master-bus' | 'stereo-input' | 'external-device';
  /** Seconds. */
  readonly keyframeInterval: number;
  readonly hardwareAcceleration: boolean;
  readonly multiStream: boolean;
  readonly reconnect: boolean;
  readonly autoRecord: boolean;
  readonly recordingMode: 'stream-and-record' | 'stream-only' | 'record-only';
  readonly recordingQuality: 'archive' | 'standard' | 'draft';
  readonly recordingResolution: '1080p' | '4k';
  readonly recordingFormat: 'mp4' | 'webm';
  /** A folder's name. */
  readonly recordingPath: string;
  /** Paints the words on Program over the stream. */
  readonly receiveLibraryFeed: boolean;
};

/** For a line that carries little: what a fresh computer streams with. */
export const lowInternetEncoderProfile = {
  autoRecord: false,
  encoderPreset: 'low-internet',
  recordingMode: 'stream-only',
  recordingQuality: 'standard',
  videoBitrate: 2800,
} as const satisfies Partial<StreamingSettings>;

export const defaultStreamingSettings: StreamingSettings = {
  ...lowInternetEncoderProfile,
  encoder: 'corvellan',
  encoderEngine: 'ffmpeg',
  outputSource: 'program',
  fps: 30,
  audioBitrate: 160,
  audioCodec: 'aac',
  audioSampleRate: 48000,
  audioChannelCount: 2,
  bitDepth: 24,
  audioBufferSize: 128,
  audioSource: 'master-bus',
  keyframeInterval: 2,
  hardwareAcceleration: true,
  multiStream: true,
  reconnect: true,
  recordingResolution: '1080p',
  recordingFormat: 'mp4',
  recordingPath: 'Corvellan Recordings',
  receiveLibraryFeed: false,
};

export const isStreamingSettings = isRecordOf<StreamingSettings>({
  encoder: isOneOf(['corvellan', 'internal-preview', 'obs', 'hardware', 'cloud']),
  encoderEngine: isOneOf(['ffmpeg', 'gstreamer']),
  encoderPreset: isOneOf(encoderPresetIds),
  outputSource: isOneOf(['program']),
  videoSource: isOptional(isOneOf(['program', 'camera'])),
  cameraDeviceId: isOptional(isText),
  cameraLut: isOptional(isRecordLike(isLut)),
  cameraGrade: isOptional(isRecordLike(isGradeFrame)),
  cameraRemoval: isOptional(isRecordLike(isBackgroundRemoval)),
  fps: isWithin(1, 60),
  videoBitrate: isWithin(800, 30_000),
  audioBitrate: isNumber,
  audioCodec: isOneOf(['aac', 'opus', 'pcm']),
  audioSampleRate: isOneOf([44100, 48000, 88200, 96000]),
  audioChannelCount: isOneOf([1, 2]),
  bitDepth: isNumber,
  audioBufferSize: isOneOf([64, 128, 256, 512]),
  audioSource: isOneOf(['master-bus', 'stereo-input', 'external-device']),
  keyframeInterval: isWithin(1, 6),
  hardwareAcceleration: isFlag,
  multiStream: isFlag,
  reconnect: isFlag,
  autoRecord: isFlag,
  recordingMode: isOneOf(['stream-and-record', 'stream-only', 'record-only']),
  recordingQuality: isOneOf(['archive', 'standard', 'draft']),
  recordingResolution: isOneOf(['1080p', '4k']),
  recordingFormat: isOneOf(['mp4', 'webm']),
  recordingPath: isText,
  receiveLibraryFeed: isFlag,
});

/** Can change while the stream or a recording runs; everything else belongs to its format. */
const changeableOnAir = [
  'audioSource',
  'outputSource',
  'receiveLibraryFeed',
  'videoSource',
  'cameraDeviceId',
  'cameraLut',
  'cameraGrade',
  'cameraRemoval',
] as const satisfies readonly (keyof StreamingSettings)[];

/** The running settings with those of the wanted ones that can change on air. */
export function withOnAirChanges(running: StreamingSettings, wanted: StreamingSettings): StreamingSettings {
  const changes = Object.fromEntries(changeableOnAir.map((field) => [field, wanted[field]]));
  return { ...running, ...changes };
}

/** Whether the one could take the other's place on air. */
export function hasSameFormat(settings: StreamingSettings, other: StreamingSettings): boolean {
  return sameContent(withOnAirChanges(settings, other), other);
}
