// What the monitors say, a line each.
import type { TimecodeLockState, TimecodeMappingPreview } from '../../../../shared/lighting/timecode.ts';
import { formatTimecode, type TimecodeFrame } from './frame.ts';
import type { LtcRangePreview, LtcWavAnalysis } from './ltc-wav.ts';
import type { MidiClockStatus } from './midi-clock.ts';
import type { MmcMessage } from './mmc.ts';

const line = (...parts: readonly (string | false | undefined)[]): string => parts.filter(Boolean).join(' / ');

export const exactSeconds = (seconds: number): string => `${seconds.toFixed(3)}s`;

export function mtcReading(frame: TimecodeFrame | undefined, lock: TimecodeLockState): string {
  if (!frame) return `MTC reference ${lock}`;
  const rate = frame.rate.drop ? '29.97 DF' : `${frame.rate.exact} fps`;
  return line(
    formatTimecode(frame),
    rate,
    frame.direction,
    `reference ${lock}`,
    frame.discontinuity && 'discontinuity',
  );
}

export const clockReading = ({ command, clock, bpm, ticks }: MidiClockStatus): string =>
  line(
    `MIDI transport ${command ?? 'idle'}`,
    `clock ${clock}`,
    bpm !== undefined && `${bpm.toFixed(1)} BPM`,
    `${ticks} ticks`,
  );

export function mmcReading(message: MmcMessage | undefined, sysexGranted: boolean): string {
  if (!message) return sysexGranted ? 'MMC ready' : 'MMC SysEx permission not granted';
  const { command, device, locate } = message;
  return line(`MMC ${command}`, `device ${device}`, locate && formatTimecode(locate), locate && `${locate.fps} fps`);
}

export function mappingReading(preview: TimecodeMappingPreview, compositionTime: number): string {
  const { state, target, delta = 0, jump, reason } = preview;
  if (target === undefined) return reason;
  return line(
    `${state}: target ${exactSeconds(target)}`,
    `composition ${exactSeconds(compositionTime)}`,
    `delta ${exactSeconds(delta)}`,
    jump && 'LARGE JUMP',
  );
}

export function ltcReading(
  name: string,
  { frames, peak, sampleRate, channels, bitsPerSample }: LtcWavAnalysis,
): string {
  const labels = frames.map(formatTimecode);
  return [
    `${name}: ${frames.length} ${frames.length === 1 ? 'frame' : 'frames'}`,
    `${labels[0]} to ${labels.at(-1)}`,
    `${sampleRate} Hz / ${channels} ch / ${bitsPerSample}-bit`,
    `peak ${(20 * Math.log10(peak)).toFixed(1)} dBFS`,
  ].join(', ');
}

export function rangeReading(preview: LtcRangePreview): string {
  if (preview.state !== 'ready') return preview.reason;
  return line(
    `${preview.state}: ${exactSeconds(preview.start)} to ${exactSeconds(preview.end)}`,
    `duration ${exactSeconds(preview.duration)}`,
    `playhead ${preview.inside ? 'inside range' : 'outside range'}`,
    `start delta ${exactSeconds(preview.deltaToStart)}`,
  );
}
