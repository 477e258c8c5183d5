import type { StreamDestination } from './destination.ts';
import type { StreamingSettings } from './streaming-settings.ts';

/** For each field its values, with the operator's words for them. */
type Choices<T> = { readonly [Field in keyof T]?: readonly (readonly [T[Field], string])[] };

export const settingChoices = {
  encoder: [
    ['corvellan', 'Corvellan Encoder'],
    ['internal-preview', 'Browser recorder'],
    ['obs', 'OBS / Desktop encoder'],
    ['hardware', 'Hardware encoder'],
    ['cloud', 'Cloud restreamer'],
  ],
  encoderEngine: [
    ['ffmpeg', 'FFmpeg'],
    ['gstreamer', 'GStreamer'],
  ],
  fps: [24, 30, 50, 60].map((fps) => [fps, String(fps)] as const),
  audioCodec: [
    ['aac', 'AAC'],
    ['opus', 'Opus'],
    ['pcm', 'PCM'],
  ],
  audioSampleRate: ([44100, 48000, 88200, 96000] as const).map((rate) => [rate, `${rate / 1000} kHz`] as const),
  audioChannelCount: [
    [1, 'Mono'],
    [2, 'Stereo'],
  ],
  recordingMode: [
    ['stream-and-record', 'Stream + Record'],
    ['stream-only', 'Stream Only'],
    ['record-only', 'Record Only'],
  ],
  recordingQuality: [
    ['archive', 'Archive Quality'],
    ['standard', 'Standard Quality'],
    ['draft', 'Draft Quality'],
  ],
  recordingResolution: [
    ['1080p', '1080p Full HD'],
    ['4k', '4K Ultra HD'],
  ],
  recordingFormat: [
    ['mp4', 'MP4'],
    ['webm', 'WebM backup'],
  ],
} as const satisfies Choices<StreamingSettings>;

export const destinationChoices = {
  resolution: [
    ['720p', '720p'],
    ['1080p', '1080p'],
    ['1440p', '1440p'],
    ['4k', '4K'],
  ],
  latency: [
    ['normal', 'Normal'],
    ['low', 'Low'],
    ['ultra-low', 'Ultra Low'],
  ],
  visibility: [
    ['private', 'Private'],
    ['unlisted', 'Unlisted'],
    ['public', 'Public'],
    ['friends', 'Friends'],
    ['page', 'Page'],
  ],
  audience: [
    ['not-made-for-kids', 'Not made for kids'],
    ['made-for-kids', 'Made for kids'],
    ['general', 'General audience'],
    ['followers', 'Followers'],
  ],
  scheduleMode: [
    ['now', 'Go live now'],
    ['scheduled', 'Schedule later'],
  ],
} as const satisfies Choices<StreamDestination>;
