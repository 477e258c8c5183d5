export const durationUnitMs = { ms: 1, s: 1000, min: 60_000, h: 3_600_000 } as const;

export const maxCueDurationMs = 24 * durationUnitMs.h;

/** `1:01.234`, or with hours `1:02:03.004`. */
export function formatClockMs(ms: number): string {
  const whole = Math.max(0, Math.round(ms));
  const digits = (value: number, width: number) => String(value).padStart(width, '0');
  const hours = Math.floor(whole / durationUnitMs.h);
  const minutes = Math.floor(whole / durationUnitMs.min) % 60;
  const seconds = `${digits(Math.floor(whole / 1000) % 60, 2)}.${digits(whole % 1000, 3)}`;
  return hours > 0 ? `${hours}:${digits(minutes, 2)}:${seconds}` : `${minutes}:${seconds}`;
}

export function formatDurationMs(ms: number): string {
  if (ms < 1000) return `${ms} ms`;
  return ms < durationUnitMs.h ? `${Math.round(ms) / 1000} s` : formatClockMs(ms);
}
