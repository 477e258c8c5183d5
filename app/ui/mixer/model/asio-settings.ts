import { isNumber, isWholeWithin } from '../../../shared/check.ts';
import type { AsioCapabilities, AsioInputSettings } from '../../../shared/native-capture.ts';
import { asRecord } from '../../../shared/record.ts';

const LONGEST_BUFFER = 8192;

export const asioSettingsKey = (deviceId: string): string => `corvellan-asio-input:${deviceId}`;

/** What can't be read is left to the driver. */
export function readAsioSettings(stored: unknown): AsioInputSettings {
  const whole = (value: unknown) => (isNumber(value) && Number.isInteger(value) ? value : 0);
  const { sampleRate, bufferFrames } = asRecord(stored);
  return { sampleRate: whole(sampleRate), bufferFrames: whole(bufferFrames) };
}

export const allowedRates = ({ sampleRates, sampleRate }: AsioCapabilities): readonly number[] => [
  ...new Set([...sampleRates, sampleRate].filter(isWholeWithin(8000, 192_000))),
];

export function allowedBuffers({ minimum, maximum, granularity }: AsioCapabilities['buffer']): readonly number[] {
  const isAllowed = (frames: number) => {
    if (granularity === -1) return Number.isInteger(Math.log2(frames));
    if (granularity === 0) return minimum === maximum;
    return granularity > 0 && (frames - minimum) % granularity === 0;
  };
  return Array.from({ length: LONGEST_BUFFER }, (_, index) => index + 1).filter(
    (frames) => frames >= minimum && frames <= maximum && isAllowed(frames),
  );
}
