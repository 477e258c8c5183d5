// MIDI Machine Control: what a message says, and what it may do to the composition.
import { isByte } from '../../../../shared/check.ts';
import { DAY, timecodeRate, timecodeRateCode } from '../../../../shared/lighting/timecode.ts';
import { labelPosition, type TimecodeLabel, unpackLabel } from './frame.ts';

const commandCodes = [
  [0x01, 'stop'],
  [0x02, 'play'],
  [0x03, 'deferred play'],
  [0x04, 'fast forward'],
  [0x05, 'rewind'],
  [0x06, 'record strobe'],
  [0x07, 'record exit'],
  [0x09, 'pause'],
  [0x44, 'locate'],
] as const;

export type MmcMessage = {
  readonly command: (typeof commandCodes)[number][1];
  readonly device: number;
  readonly locate?: TimecodeLabel & { readonly subframes: number; readonly fps: number };
};

export function parseMmc(bytes: readonly number[]): MmcMessage | undefined {
  const [start, realTime, device = 0, kind, code, count, target] = bytes;
  const command = commandCodes.find(([one]) => one === code)?.[1];
  const isFramed = bytes.every(isByte) && start === 0xf0 && bytes.at(-1) === 0xf7;
  if (!command || !isFramed || realTime !== 0x7f || kind !== 6 || bytes.slice(1, -1).some((byte) => byte > 127)) {
    return undefined;
  }
  if (command !== 'locate') return bytes.length === 6 ? { command, device } : undefined;

  const { label, code: rateCode } = unpackLabel(bytes.slice(7));
  const subframes = bytes[11] ?? 0;
  const isSound = bytes.length === 13 && count === 6 && target === 1 && subframes <= 99;
  if (!isSound || labelPosition(label, rateCode) === undefined) return undefined;
  const { drop, fps } = timecodeRate(rateCode);
  return { command, device, locate: { ...label, subframes, fps: drop ? 29.97 : fps } };
}

export type MmcCompositionCommand =
  { readonly type: 'play' | 'pause' | 'stop' } | { readonly type: 'locate'; readonly position: number };

export type MmcGateDecision = { readonly reason: string; readonly command?: MmcCompositionCommand };

export const MMC_OFF = 'MMC composition control off';

/** `duration`: of the composition, in seconds. */
export function gateMmcCommand(
  enabled: boolean,
  inputId: string,
  { command, locate }: MmcMessage,
  duration: number,
): MmcGateDecision {
  if (!enabled) return { reason: MMC_OFF };
  if (!inputId) return { reason: 'Choose one exact MIDI input before enabling MMC composition control' };
  if (!(duration > 0 && duration <= DAY)) return { reason: 'A bounded composition timeline is required' };
  const type = command === 'deferred play' ? 'play' : command;
  if (type === 'play' || type === 'pause' || type === 'stop') {
    return { command: { type }, reason: `MMC ${type} applied to the composition timeline` };
  }
  if (!locate) return { reason: `MMC ${command} is monitor-only and was not executed` };

  const code = timecodeRateCode(locate.fps);
  const start = labelPosition(locate, code);
  if (start === undefined) return { reason: 'MMC locate contains an invalid timecode label' };
  const position = start + locate.subframes / (100 * timecodeRate(code).exact);
  return position > duration
    ? { reason: 'MMC locate is outside the current composition' }
    : { command: { type: 'locate', position }, reason: `MMC locate applied at ${position.toFixed(3)} seconds` };
}
