import { refuseUnless } from '../../../shared/refusal.ts';
import { BEATS_A_BAR, endOf, isNextPiece, type SongArrangement, type SongClip } from './arrangement.ts';

/** Seconds at both ends of a clip, so that a cut doesn't click. */
export const CLIP_FADE = 0.004;

/**
 * Song beats that hold no end of the loop. The transport counts on without wrapping: `absolute` is its beat when `from`
 * is heard.
 */
export type TransportPiece = { readonly from: number; readonly to: number; readonly absolute: number };

type Loop = Pick<SongArrangement, 'loopStart' | 'loopEnd'>;

export const startOfPass = ({ loopStart, loopEnd }: Loop, pass: number): number =>
  loopStart + pass * (loopEnd - loopStart);

/** Agrees with `startOfPass` to the last bit, which a division alone doesn't for a loop of odd length. */
export function passAt(loop: Loop, absolute: number): number {
  const pass = Math.floor((absolute - loop.loopStart) / (loop.loopEnd - loop.loopStart));
  if (startOfPass(loop, pass) > absolute) return pass - 1;
  return startOfPass(loop, pass + 1) <= absolute ? pass + 1 : pass;
}

/** A pass begins exactly at `loopStart`. */
export const beatInLoop = (loop: Loop, absolute: number): number =>
  Math.min(loop.loopEnd, loop.loopStart + (absolute - startOfPass(loop, passAt(loop, absolute))));

export function splitTransportRange(from: number, to: number, song: SongArrangement): readonly TransportPiece[] {
  if (!song.loop) {
    const end = Math.min(to, song.length);
    return from < end ? [{ from, to: end, absolute: from }] : [];
  }
  const pieces: TransportPiece[] = [];
  for (let absolute = from, pass = passAt(song, from); absolute < to; pass += 1) {
    const next = startOfPass(song, pass + 1);
    const piece = { from: beatInLoop(song, absolute), to: to < next ? beatInLoop(song, to) : song.loopEnd, absolute };
    if (piece.from < piece.to) pieces.push(piece);
    refuseUnless(pieces.length <= 1024, 'Transport range too large');
    absolute = next;
  }
  return pieces;
}

const overlaps = (clip: SongClip, { from, to }: TransportPiece): boolean => clip.start < to && endOf(clip) > from;

/** The audio that sounds between two beats of the transport. */
export function assetsBetween(from: number, to: number, song: SongArrangement): ReadonlySet<string> {
  // More than one whole pass asks for nothing new.
  const until = song.loop ? Math.min(to, from + song.loopEnd - song.loopStart) : to;
  const pieces = splitTransportRange(from, until, song);
  const assets = new Set<string>();
  for (const clip of song.clips) {
    if (clip.asset && !clip.muted && pieces.some((piece) => overlaps(clip, piece))) assets.add(clip.asset);
  }
  return assets;
}

/** `at` is a beat of the transport, `beats` how long it lasts, `offset` the seconds into its audio. */
export type DueSound =
  | {
      readonly kind: 'note';
      readonly clip: SongClip;
      readonly at: number;
      readonly beats: number;
      readonly pitch: number;
      readonly velocity: number;
    }
  | {
      readonly kind: 'audio';
      readonly clip: SongClip;
      readonly at: number;
      readonly beats: number;
      readonly asset: string;
      readonly offset: number;
    }
  | { readonly kind: 'click'; readonly at: number; readonly isDownbeat: boolean };

/** What begins in the piece. With `resume` also the rest of what began before it: after a seek, or as the loop turns. */
export function soundsOf(song: SongArrangement, piece: TransportPiece, resume: boolean): readonly DueSound[] {
  const { from, to } = piece;
  const at = (beat: number) => piece.absolute + Math.max(beat, from) - from;
  const isDue = (start: number, end: number) => (start >= from ? start < to : resume && end > from);
  const sounds: DueSound[] = [];
  for (const clip of song.clips) {
    if (clip.muted || !overlaps(clip, piece)) continue;
    // A piece of a recording fades out while the next one fades in.
    const fade = song.clips.some((next) => isNextPiece(next, clip)) ? (CLIP_FADE * song.tempo) / 60 : 0;
    const clipEnd = Math.min(endOf(clip) + fade, song.loop ? song.loopEnd : Number.POSITIVE_INFINITY);
    if (clip.asset && isDue(clip.start, clipEnd)) {
      const start = Math.max(clip.start, from);
      const offset = clip.offset + ((start - clip.start) * 60) / song.tempo;
      sounds.push({ kind: 'audio', clip, at: at(start), beats: clipEnd - start, asset: clip.asset, offset });
    }
    for (const { beat, length, pitch, velocity } of clip.asset ? [] : clip.notes) {
      const start = clip.start + beat;
      const end = Math.min(clipEnd, start + length);
      if (!isDue(start, end)) continue;
      sounds.push({ kind: 'note', clip, at: at(start), beats: end - Math.max(start, from), pitch, velocity });
    }
  }
  for (let beat = Math.ceil(from); song.metronome && beat < to; beat += 1) {
    sounds.push({ kind: 'click', at: at(beat), isDownbeat: beat % BEATS_A_BAR === 0 });
  }
  return sounds;
}

/** What has to begin between two beats of the transport, which started at `startBeat`. */
export function soundsBetween(from: number, to: number, song: SongArrangement, startBeat: number): readonly DueSound[] {
  return splitTransportRange(from, to, song).flatMap((piece) =>
    soundsOf(song, piece, from === startBeat || (song.loop && piece.from === song.loopStart)),
  );
}
