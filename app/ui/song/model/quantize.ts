import { clamp } from '../../../shared/clamp.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { SHORTEST_BEATS, type SongClip, type SongNote } from './arrangement.ts';

export type QuantizeSettings = {
  /** Beats. */
  readonly grid: number;
  /** How much of the way to its line a position moves, 0 to 1. */
  readonly strength: number;
  /** How late every second line stands, as a share of the grid. */
  readonly swing: number;
  /** Beats. What lies farther from its line stays. */
  readonly window: number;
  /** The ends of notes move to lines too. */
  readonly ends?: boolean;
};

/** Every start goes all the way to its nearest line. */
export const fullyTo = (grid: number): QuantizeSettings => ({ grid, strength: 1, swing: 0, window: 8 });

export function quantizeBeat(position: number, { grid, strength, swing, window }: QuantizeSettings): number {
  if (![position, grid, strength, swing, window].every(Number.isFinite) || grid <= 0) {
    throw new Refusal('Invalid quantize settings');
  }
  const pair = 2 * grid;
  const first = Math.floor(position / pair) * pair;
  const swung = grid * (1 + swing);
  const distance = [first - pair, first - pair + swung, first, first + swung, first + pair]
    .map((line) => line - position)
    .reduce((nearest, other) => (Math.abs(other) < Math.abs(nearest) ? other : nearest));
  return Math.max(0, Math.abs(distance) > window ? position : position + distance * clamp(strength, 0, 1));
}

/** To the song's grid, not the clip's; no note leaves its clip. Without a selection, all notes move. */
export function quantizeNotes(
  notes: readonly SongNote[],
  clip: Pick<SongClip, 'start' | 'length'>,
  settings: QuantizeSettings,
  selectedIds: readonly string[] = [],
): readonly SongNote[] {
  const selected = new Set(selectedIds);
  const onGrid = (beat: number) => quantizeBeat(clip.start + beat, settings) - clip.start;
  return notes.map((note) => {
    if (selected.size > 0 && !selected.has(note.id)) return note;
    const beat = clamp(onGrid(note.beat), 0, clip.length - SHORTEST_BEATS);
    const length = settings.ends ? onGrid(note.beat + note.length) - beat : note.length;
    return { ...note, beat, length: Math.max(SHORTEST_BEATS, Math.min(length, clip.length - beat)) };
  });
}
