import { refuseUnless } from '../../../shared/refusal.ts';
import { LONGEST_NAME, SHORTEST_BEATS, type SongClip } from './arrangement.ts';
import { type QuantizeSettings, quantizeBeat } from './quantize.ts';

const HOP_SECONDS = 0.005;
const MOST_MARKERS = 4096;

function hopLevels(channels: readonly Float32Array[], first: number, end: number, hop: number): Float64Array {
  return new Float64Array(Math.max(0, Math.ceil((end - first) / hop))).map((_, index) => {
    const from = first + index * hop;
    const to = Math.min(end, from + hop);
    let energy = 0;
    for (const samples of channels) for (let at = from; at < to; at += 1) energy += (samples[at] ?? 0) ** 2;
    return Math.sqrt(energy / (hop * channels.length));
  });
}

/** Seconds from `start`, each a hop before an attack, so that a cut there leaves the attack whole. */
export function detectTransients(
  channels: readonly Float32Array[],
  rate: number,
  start: number,
  duration: number,
  threshold = 0.35,
  minimumGap = 0.08,
): readonly number[] {
  const hop = Math.max(1, Math.round(rate * HOP_SECONDS));
  const end = Math.min(channels[0]?.length ?? 0, Math.ceil((start + duration) * rate));
  const levels = hopLevels(channels, Math.floor(start * rate), end, hop);
  const floor = levels.reduce((peak, level) => Math.max(peak, level), 0) * (0.04 + 0.35 * threshold);
  const markers: number[] = [];
  let running = 0;
  levels.forEach((level, index) => {
    const rises = level > Math.max(floor, running * (1.3 + 3 * threshold), 1.25 * (levels[index - 1] ?? 0));
    const isApart = index * HOP_SECONDS - (markers.at(-1) ?? Number.NEGATIVE_INFINITY) >= minimumGap;
    const time = ((index - 1) * hop) / rate;
    if (rises && isApart && time > HOP_SECONDS) markers.push(time);
    running = 0.85 * running + 0.15 * level;
  });
  return markers.slice(0, MOST_MARKERS);
}

/** The peaks of a stretch in so many columns. Those behind the audio's end are 0. */
export function outlineOf(
  channels: readonly Float32Array[],
  rate: number,
  start: number,
  duration: number,
  columns: number,
): readonly number[] {
  const placeOf = (column: number) => Math.floor((start + (duration * column) / columns) * rate);
  return Array.from({ length: columns }, (_, column) => {
    let peak = 0;
    for (const samples of channels) {
      const to = Math.min(samples.length, placeOf(column + 1));
      for (let at = placeOf(column); at < to; at += 1) peak = Math.max(peak, Math.abs(samples[at] ?? 0));
    }
    return peak;
  });
}

/** Cuts at the markers and moves each slice to the grid. None is stretched: it leaves a gap, or ends at the next. */
export function sliceAudioClip(
  clip: SongClip,
  markers: readonly number[],
  tempo: number,
  settings: QuantizeSettings,
  newId: () => string,
): readonly SongClip[] {
  refuseUnless(clip.asset !== undefined, 'Select an audio clip');
  const inside = markers.map((seconds) => (seconds * tempo) / 60).filter((beat) => beat > 0 && beat < clip.length);
  const cuts = [...new Set([0, ...inside])].sort((a, b) => a - b);
  const targetOf = (cut: number) => quantizeBeat(clip.start + cut, settings);
  return cuts.flatMap((cut, index) => {
    const [next, start] = [cuts[index + 1], targetOf(cut)];
    const length = next === undefined ? clip.length - cut : Math.min(next - cut, targetOf(next) - start);
    const number = ` · ${index + 1}`;
    const name = clip.name.slice(0, LONGEST_NAME - number.length) + number;
    const offset = clip.offset + (cut * 60) / tempo;
    return length < SHORTEST_BEATS ? [] : { ...clip, id: newId(), name, start, length, offset };
  });
}
