import { isFlag, isNumber, isRecordOf, isWithin } from '../../../shared/check.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { StreamingSettings } from './streaming-settings.ts';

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

export const isStreamAudioSettings = isRecordOf<StreamAudioSettings>(
  {
    delayMs: isWithin(0, LONGEST_DELAY_MS),
    levelDb: isNumber,
    eqEnabled: isFlag,
    lowDb: isNumber,
    midDb: isNumber,
    highDb: isNumber,
    compressorEnabled: isFlag,
    thresholdDb: isNumber,
    ratio: isNumber,
  },
  { delayMs: 0 },
);

export type StreamAudioSource = 'master-bus' | 'stereo-input';

/** An external device is captured as a stereo input. */
export const streamAudioSourceOf = ({ audioSource }: StreamingSettings): StreamAudioSource =>
  audioSource === 'master-bus' ? 'master-bus' : 'stereo-input';

/** Nobody listens to the stream's sound here: a longer buffer, and no dropouts. */
export function streamAudioContextOptions(sampleRate: number) {
  refuseUnless(isWithin(8000, 192_000)(sampleRate), 'Unsupported stream audio sample rate');
  return { sampleRate, latencyHint: 'playback' } as const;
}
