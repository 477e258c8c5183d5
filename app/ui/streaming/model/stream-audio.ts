import { isFlag, isNumber, isRecordOf, isWithin } from '../../../shared/check.ts';

/** What happens to the stream's sound on its way out. Levels in dB. */
export type StreamAudioSettings = {
  readonly delayMs: number;
  readonly levelDb: number;
  readonly eqEnabled: boolean;
  readonly lowDb: number;
  readonly midDb: number;
  readonly highDb: number;
  readonly compressorEnabled: boolean;
  readonly thresholdDb: number;
  readonly ratio: number;
};

export const LONGEST_DELAY_MS = 5000;

export const defaultStreamAudioSettings: StreamAudioSettings = {
  delayMs: 0,
  levelDb: 0,
  eqEnabled: false,
  lowDb: 0,
  midDb: 0,
  highDb: 0,
  compressorEnabled: false,
  thresholdDb: -18,
  ratio: 3,
};

export const isStreamAudioSettings = isRecordOf<StreamAudioSettings>({
  delayMs: isWithin(0, LONGEST_DELAY_MS),
  levelDb: isNumber,
  eqEnabled: isFlag,
  lowDb: isNumber,
  midDb: isNumber,
  highDb: isNumber,
  compressorEnabled: isFlag,
  thresholdDb: isNumber,
  ratio: isNumber,
});
