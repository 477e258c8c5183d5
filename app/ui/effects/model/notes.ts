/** Semitones above the root: chromatic, major, natural minor, major pentatonic, minor pentatonic. */
const scales: readonly (readonly number[])[] = [
  [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11],
  [0, 2, 4, 5, 7, 9, 11],
  [0, 2, 3, 5, 7, 8, 10],
  [0, 2, 4, 7, 9],
  [0, 3, 5, 7, 10],
];

const pitchNames = ['C', 'C♯', 'D', 'D♯', 'E', 'F', 'F♯', 'G', 'G♯', 'A', 'A♯', 'B'];
const pitchClass = (note: number): number => ((note % 12) + 12) % 12;

/** The MIDI note, with its fraction. `reference`: the Hz of A4. */
export const noteOf = (hertz: number, reference: number): number => 69 + 12 * Math.log2(hertz / reference);
export const hertzOf = (note: number, reference: number): number => reference * 2 ** ((note - 69) / 12);

export function noteName(hertz: number | undefined, reference: number): string {
  if (!hertz) return '—';
  const note = Math.round(noteOf(hertz, reference));
  return `${pitchNames[pitchClass(note)]}${Math.floor(note / 12) - 1}`;
}

/** Of two that are as near, the lower. An unknown scale allows every note. */
export function nearestScaleNote(note: number, root: number, scale: number): number {
  let nearest = Number.NEGATIVE_INFINITY;
  for (let candidate = Math.floor(note) - 12; candidate <= Math.ceil(note) + 12; candidate++) {
    const isAllowed = scales[scale]?.includes(pitchClass(candidate - root)) ?? true;
    if (isAllowed && Math.abs(candidate - note) < Math.abs(nearest - note)) nearest = candidate;
  }
  return nearest;
}
