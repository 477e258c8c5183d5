import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { SOUND_RATE, speech } from '../peers/sound-server.ts';

const SIDE_BY_SIDE = '[0]apad=pad_dur=1,aloop=loop=-1:size=1000000[spoken];[spoken][1]amerge=inputs=2';

const BEAT_SECONDS = 0.8;
const BEATS = 48;

type Note = readonly [pitch: number, beat: number, beats: number];

/** "New Britain", to which "Amazing Grace" is sung: three beats a bar. Pitches as MIDI numbers them. */
const tune: readonly Note[] = [
  ...([
    [62, 2, 1],
    [67, 3, 2],
    [71, 5, 0.5],
    [67, 5.5, 0.5],
    [71, 6, 2],
    [69, 8, 1],
    [67, 9, 2],
  ] as const),
  ...([
    [64, 11, 1],
    [62, 12, 2],
    [62, 14, 1],
    [67, 15, 2],
    [71, 17, 0.5],
    [67, 17.5, 0.5],
    [71, 18, 2],
  ] as const),
  ...([
    [69, 20, 1],
    [74, 21, 5],
    [71, 26, 1],
    [74, 27, 2],
    [71, 29, 0.5],
    [67, 29.5, 0.5],
    [71, 30, 2],
  ] as const),
  ...([
    [69, 32, 1],
    [67, 33, 2],
    [64, 35, 1],
    [62, 36, 2],
    [62, 38, 1],
    [67, 39, 2],
    [71, 41, 0.5],
  ] as const),
  ...([
    [67, 41.5, 0.5],
    [71, 42, 2],
    [69, 44, 1],
    [67, 45, 3],
  ] as const),
];

const chordNotes = { G: [55, 59, 62], C: [55, 60, 64], D: [54, 57, 62] } as const;
const roots = { G: 43, C: 48, D: 38 } as const;
/** One a bar. */
const bars = [...'GGGCGGDDGGGCGGDG'] as (keyof typeof roots)[];

const ofBars = (notesOf: (chord: keyof typeof roots, beat: number) => readonly Note[]): readonly Note[] =>
  bars.flatMap((chord, bar) => notesOf(chord, 3 * bar));

/** A sample of a note: seconds since it began, its pitch in hertz, and how long it lasts. */
type Sound = (time: number, hertz: number, seconds: number) => number;

const overtones = (phase: number, levels: readonly number[]) =>
  levels.reduce((sum, level, at) => sum + level * Math.sin(2 * Math.PI * (at + 1) * phase), 0);
const held = (time: number, seconds: number, edge: number) => Math.min(1, time / edge, (seconds - time) / edge);

/** In the order of their inputs. */
const players: readonly { readonly peak: number; readonly notes: readonly Note[]; readonly sound: Sound }[] = [
  {
    peak: 0.35,
    notes: tune,
    sound: (time, hertz, seconds) =>
      overtones(hertz * time + 0.02 * Math.sin(34 * time), [1, 0.6, 0.35, 0.12, 0.05]) * held(time, seconds, 0.06),
  },
  {
    peak: 0.2,
    notes: ofBars((chord, beat) => chordNotes[chord].map((pitch) => [pitch + 12, beat, 3])),
    sound: (time, hertz, seconds) =>
      (overtones(1.003 * hertz * time, [1, 0.4, 0.15]) + overtones(0.997 * hertz * time, [1, 0.3])) *
      held(time, seconds, 0.4),
  },
  {
    peak: 0.3,
    notes: ofBars((chord, beat) =>
      [0, 1, 2].flatMap((step) => chordNotes[chord].map((pitch): Note => [pitch, beat + step, 3])),
    ),
    sound: (time, hertz) => overtones(hertz * time, [1, 0.5, 0.25, 0.15]) * Math.exp(-1.8 * time),
  },
  {
    peak: 0.25,
    notes: ofBars((chord, beat) =>
      [0, 1, 2, 1, 2, 1].map((string, step): Note => [(chordNotes[chord][string] ?? 0) + 12, beat + step / 2, 2]),
    ),
    sound: (time, hertz) => overtones(hertz * time, [0.8, 0.7, 0.5, 0.35, 0.2]) * Math.exp(-4 * time),
  },
  {
    peak: 0.35,
    notes: ofBars((chord, beat) => [[roots[chord], beat, 3]]),
    sound: (time, hertz, seconds) =>
      overtones(hertz * time, [1, 0.5, 0.2]) * Math.exp(-time) * held(time, seconds, 0.01),
  },
  {
    peak: 0.4,
    notes: ofBars((_, beat) => [
      [36, beat, 1],
      [60, beat + 1, 1],
      [60, beat + 2, 1],
    ]),
    // A soft beater, then the brush.
    sound: (time, hertz) =>
      hertz < 100
        ? Math.sin(2 * Math.PI * 90 * time + 4 * (1 - Math.exp(-30 * time))) * Math.exp(-7 * time)
        : ((1e5 * Math.sin(7e5 * time)) % 1) * 0.5 * Math.exp(-9 * time),
  },
];

function play({ notes, sound, peak }: (typeof players)[number]): Float32Array {
  const track = new Float32Array(SOUND_RATE * BEAT_SECONDS * BEATS);
  /** By pitch and length: a hymn has few. */
  const heard = new Map<string, Float32Array>();
  for (const [pitch, beat, beats] of notes) {
    const name = `${pitch} ${beats}`;
    const [hertz, seconds] = [440 * 2 ** ((pitch - 69) / 12), beats * BEAT_SECONDS];
    const note =
      heard.get(name) ??
      Float32Array.from({ length: seconds * SOUND_RATE }, (_, at) => sound(at / SOUND_RATE, hertz, seconds));
    heard.set(name, note);
    // What rings beyond the end is heard at the beginning: the hymn goes round without a seam.
    const first = Math.round(beat * BEAT_SECONDS * SOUND_RATE);
    for (const [at, sample] of note.entries()) {
      const place = (first + at) % track.length;
      track[place] = (track[place] ?? 0) + sample;
    }
  }
  const most = track.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0);
  return track.map((sample) => (peak * sample) / most);
}

/** For a desk with the pastor on its first input, and a hymn on the next six. As `ffmpeg` takes it. */
export function bandWithSpeech(folder: string): readonly string[] {
  const file = join(folder, 'band.f32');
  const tracks = players.map(play);
  const mixed = new Float32Array(tracks.reduce((sum, { length }) => sum + length, 0));
  for (const [player, track] of tracks.entries())
    for (const [at, sample] of track.entries()) mixed[at * tracks.length + player] = sample;
  writeFileSync(file, mixed);
  const band = ['-f', 'f32le', '-ar', String(SOUND_RATE), '-ac', String(tracks.length)];
  return [...speech.slice(0, 4), '-stream_loop', '-1', ...band, '-i', file, '-filter_complex', SIDE_BY_SIDE];
}
