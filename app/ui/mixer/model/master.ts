/** The mixer's master section. */
export type AudioMaster = {
  /** Linear, 0 to 1.25. */
  readonly fader: number;
  readonly mute: boolean;
  readonly compressor: {
    /** dB. */
    readonly threshold: number;
    readonly ratio: number;
    /** Seconds. */
    readonly attack: number;
    readonly release: number;
    readonly bypass: boolean;
  };
  readonly limiter: {
    /** dB. */
    readonly ceiling: number;
    readonly threshold: number;
    /** Seconds. */
    readonly release: number;
    readonly enabled: boolean;
  };
  /** LUFS. */
  readonly loudnessTarget: number;
  /** Linear, 0 to 1.25. */
  readonly monitorVolume: number;
  readonly softClip: boolean;
};

export const defaultAudioMaster: AudioMaster = {
  fader: 0.92,
  mute: false,
  compressor: { threshold: -18, ratio: 2.5, attack: 0.01, release: 0.18, bypass: false },
  limiter: { ceiling: -1, threshold: -2, release: 0.05, enabled: true },
  loudnessTarget: -14,
  monitorVolume: 0,
  softClip: true,
};
