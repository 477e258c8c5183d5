import type { StreamingSettings } from './streaming-settings.ts';

/** One that this computer keeps until a whole copy stands where the operator wants it. */
export type KeptRecording = {
  readonly fileName: string;
  readonly size: string;
  /** Why it isn't where it belongs. Empty while nothing went wrong. */
  readonly trouble: string;
};

/** kbit/s that a recording has at least. */
const floors = {
  '4k': { archive: 35_000, standard: 22_000, draft: 12_000 },
  '1080p': { archive: 9000, standard: 6000, draft: 2800 },
} as const;

/** Of the stream's bit rate. */
const shares = { archive: 1, standard: 0.75, draft: 0.45 } as const;

/** kbit/s. */
export const recordingVideoBitrate = ({ recordingResolution, recordingQuality, videoBitrate }: StreamingSettings) =>
  Math.max(floors[recordingResolution][recordingQuality], Math.round(videoBitrate * shares[recordingQuality]));

export const recordingFileName = ({ recordingFormat }: StreamingSettings, now: number): string =>
  `corvellan-recording-${new Date(now).toISOString().replace(/[:.]/g, '-')}.${recordingFormat}`;

export const recordingSize = (bytes: number): string => `${Math.max(1, Math.round(bytes / 2 ** 20))} MB`;

/** To the second, and with its day when that isn't today. */
export function wallClock(at: number, now: number): string {
  const isToday = new Date(at).toDateString() === new Date(now).toDateString();
  const day = isToday ? {} : ({ month: 'long', day: 'numeric' } as const);
  return new Date(at).toLocaleString('en-US', { ...day, hour: 'numeric', minute: '2-digit', second: '2-digit' });
}

/** `10:42:17 AM to 10:43:05 AM (48 s)` */
export const unrecordedSpan = (since: number, now: number): string =>
  `${wallClock(since, now)} to ${wallClock(now, now)} (${Math.round((now - since) / 1000)} s)`;
