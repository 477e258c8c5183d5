import { type TimecodeRate, timecodeRate, timecodeToSeconds } from '../../../../shared/lighting/timecode.ts';

export type TimecodeLabel = {
  readonly hours: number;
  readonly minutes: number;
  readonly seconds: number;
  readonly frames: number;
};

export type TimecodeFrame = TimecodeLabel & {
  readonly rate: TimecodeRate;
  /** The label in seconds. */
  readonly position: number;
  readonly direction: 'forward' | 'reverse' | 'locate';
  /** More than two seconds away from the frame before it. */
  readonly discontinuity: boolean;
  /** Milliseconds of the caller's clock. */
  readonly receivedAt: number;
};

/** In seconds. Nothing for a label that no clock of this rate shows. */
export function labelPosition({ hours, minutes, seconds, frames }: TimecodeLabel, code: number): number | undefined {
  try {
    return timecodeToSeconds(hours, minutes, seconds, frames, code);
  } catch {
    return undefined;
  }
}

/** Nothing for an impossible label. */
export function timecodeFrame(
  label: TimecodeLabel,
  code: number,
  direction: TimecodeFrame['direction'],
  receivedAt: number,
  previous: TimecodeFrame | undefined,
): TimecodeFrame | undefined {
  const position = labelPosition(label, code);
  if (position === undefined) return undefined;
  const discontinuity = previous !== undefined && Math.abs(position - previous.position) > 2;
  return { ...label, rate: timecodeRate(code), position, direction, discontinuity, receivedAt };
}

/** MTC and MMC both carry the rate in the byte of the hours. */
export const unpackLabel = ([hours = 0, minutes = 0, seconds = 0, frames = 0]: readonly number[]) => ({
  label: { hours: hours & 0x1f, minutes, seconds, frames },
  code: (hours >> 5) & 3,
});

/** `01:02:03:04`, with a semicolon before drop frames. */
export function formatTimecode(frame: TimecodeLabel & { readonly rate?: TimecodeRate }): string {
  const [hh, mm, ss, ff] = [frame.hours, frame.minutes, frame.seconds, frame.frames].map((part) =>
    String(part).padStart(2, '0'),
  );
  return `${hh}:${mm}:${ss}${frame.rate?.drop ? ';' : ':'}${ff}`;
}
