import { clamp } from '../../../shared/clamp.ts';
import type { TakePeak } from '../../../shared/take-peaks.ts';
import type { TimeRange } from '../../song/model/time.ts';
import type { LoopPass } from './loop-passes.ts';

/** Pixels. The browser lays nothing out that is much wider. */
const WIDEST = 16_000_000;
export const WAVEFORM_HEIGHT = 52;

/** `step`: seconds from one label of the ruler to the next. */
export type TimelineScale = { readonly width: number; readonly pixelsPerSecond: number; readonly step: number };

/** For a timeline that has to reach so many seconds. It grows in steps, not with every block. */
export function timelineScale(reach: number, zoom: number): TimelineScale {
  const seconds = Math.max(30, Math.ceil((reach + 5) / 10) * 10);
  const pixelsPerSecond = Math.min(zoom, WIDEST / seconds);
  const unit = pixelsPerSecond >= 60 ? 1 : pixelsPerSecond >= 20 ? 5 : 10;
  return { width: seconds * pixelsPerSecond, pixelsPerSecond, step: Math.ceil(seconds / 500 / unit) * unit };
}

/** The bar of the song, in which the take began on that beat, and the time of the take: `31 · 1:00`. */
export const rulerLabel = (seconds: number, tempo: number, firstBeat: number): string =>
  `${Math.floor((seconds * tempo) / 240 + firstBeat / 4) + 1} · ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;

/** One outline for the pixels `seen` of a pass, whose first is at 0. Silence is a hairline. */
export function waveformPath(
  peaks: readonly TakePeak[],
  pass: Pick<LoopPass, 'start' | 'frames'>,
  pixelsPerFrame: number,
  seen: TimeRange,
): string {
  const x = (frame: number) =>
    clamp(clamp(frame - pass.start, 0, pass.frames) * pixelsPerFrame, seen.start, seen.end) - seen.start;
  const y = (level: number, side: number) => (26 + side * Math.max(0.5, 24 * clamp(level, 0, 1))).toFixed(1);
  const [upper, lower]: [string[], string[]] = [[], []];
  for (const { start, end, min, max } of peaks) {
    const [left, right] = [x(start), x(end)];
    if (right <= left) continue;
    upper.push(`${left.toFixed(1)} ${y(max, -1)}H${right.toFixed(1)}`);
    lower.push(`${right.toFixed(1)} ${y(-min, 1)}H${left.toFixed(1)}`);
  }
  return upper.length > 0 ? `M${[...upper, ...lower.reverse()].join('L')}Z` : '';
}
