import { isWithin } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Vst3Insert } from '../../../shared/vst3-chains.ts';

/** In beats, from the start of its clip. */
export type SongNote = {
  readonly id: string;
  readonly beat: number;
  readonly length: number;
  readonly pitch: number;
  /** 0.001 to 1. */
  readonly velocity: number;
};

export type SongClip = {
  readonly id: string;
  readonly track: string;
  readonly name: string;
  /** Beats. */
  readonly start: number;
  readonly length: number;
  /** Seconds into the audio. */
  readonly offset: number;
  readonly muted: boolean;
  /** The audio that it plays, in place of notes. */
  readonly asset?: string;
  readonly notes: readonly SongNote[];
  /** Shared by the clips of one recording, one for each pass of its loop. */
  readonly takeGroup?: string;
  readonly takeIndex?: number;
};

export type SongTrack = {
  readonly kind: 'audio' | 'instrument' | 'sequencer';
  /** A built-in preset's id. */
  readonly instrument: string;
  /** Sounds in place of the preset. */
  readonly plugin?: Vst3Insert;
};

export type SongArrangement = {
  /** Beats a minute. */
  readonly tempo: number;
  /** Beats. */
  readonly length: number;
  /** By the id of the mixer channel that carries each. */
  readonly tracks: Readonly<Record<string, SongTrack>>;
  readonly clips: readonly SongClip[];
};

/** Notes follow the tempo. Audio keeps its seconds, so its length in beats changes. */
export function setSongTempo(song: SongArrangement, tempo: number): SongArrangement {
  if (!isWithin(20, 300)(tempo)) throw new Refusal('Tempo must be 20–300 BPM');
  const clips = song.clips.map((clip) => (clip.asset ? { ...clip, length: (clip.length * tempo) / song.tempo } : clip));
  const length = clips.reduce((latest, clip) => Math.max(latest, clip.start + clip.length), song.length);
  return { ...song, tempo, length, clips };
}

/** The copy is no take of the recording that the clip came from. */
export function duplicateClip(
  clip: SongClip,
  newId: () => string,
  start = clip.start + clip.length,
  track = clip.track,
): SongClip {
  const { takeGroup: _, takeIndex: __, notes, ...own } = clip;
  return {
    ...own,
    id: newId(),
    start: Math.max(0, start),
    track,
    notes: notes.map((note) => ({ ...note, id: newId() })),
  };
}
