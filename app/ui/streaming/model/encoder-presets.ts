/** A quality that the encoder settings offer. */
export type EncoderPreset = {
  readonly label: string;
  /** kbit/s. */
  readonly videoBitrate: number;
  /**
   * kbit/s, like the video.
   */
  readonly audioBitrate: number;
  readonly fps: 24 | 30 | 50 | 60;
  /** Seconds. */
  readonly keyframeInterval: number;
  readonly recordingQuality: 'archive' | 'standard';
};

/**
 * `satisfies` checks each entry without widening it, so the ids stay literal and `EncoderPresetId`
 * can be derived from them. Annotated as `Record<string, EncoderPreset>`, the ids would be plain
 * strings.
 */
export const encoderPresets = {
  'archive-master': {
    label: 'Archive Master',
    videoBitrate: 12_000,
    audioBitrate: 320,
    fps: 60,
    keyframeInterval: 2,
    recordingQuality: 'archive',
  },
  'high-1080': {
    label: '1080p High',
    videoBitrate: 8500,
    audioBitrate: 192,
    fps: 60,
    keyframeInterval: 2,
    recordingQuality: 'archive',
  },
  'low-internet': {
    label: 'Compatibility · 720p / low upload',
    videoBitrate: 2800,
    audioBitrate: 128,
    fps: 30,
    keyframeInterval: 2,
    recordingQuality: 'standard',
  },
  'standard-1080': {
    label: '1080p Standard',
    videoBitrate: 6000,
    audioBitrate: 160,
    fps: 30,
    keyframeInterval: 2,
    recordingQuality: 'standard',
  },
} as const satisfies Record<string, EncoderPreset>;

export type EncoderPresetId = keyof typeof encoderPresets;

/**
 * `Object.keys` is typed as plain strings, hence the cast. The ids come in the order in which the
 * presets are written, from `archive-master` to `standard-1080`.
 */
export const encoderPresetIds = Object.keys(encoderPresets) as readonly EncoderPresetId[];
