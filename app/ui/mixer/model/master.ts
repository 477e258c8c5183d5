import { isFlag, isNumber, isRecordOf, isWithin } from '../../../shared/check.ts';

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

export const isAudioMaster = isRecordOf<AudioMaster>({
  fader: isWithin(0, 1.25),
  mute: isFlag,
  compressor: isRecordOf<AudioMaster['compressor']>({
    threshold: isNumber,
    ratio: isNumber,
    attack: isNumber,
    release: isNumber,
    bypass: isFlag,
  }),
  limiter: isRecordOf<AudioMaster['limiter']>({
    ceiling: isNumber,
    threshold: isNumber,
    release: isNumber,
    enabled: isFlag,
  }),
  loudnessTarget: isNumber,
  monitorVolume: isWithin(0, 1.25),
  softClip: isFlag,
});

export const QUIETEST_DB = -70;

/** For meters and fader readouts. */
export function gainToMeterDb(gain: number): number {
  if (!Number.isFinite(gain) || gain <= 0.000001) return QUIETEST_DB;
  return Math.max(QUIETEST_DB, 20 * Math.log10(gain));
}
