import { isFlag, isOneOf, isOptional, isTextUpTo, isWholeWithin, isWithin } from '../../../shared/check.ts';
import { asRecord, isRecord, type Loose } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { validateVst3Chains } from '../../../shared/vst3-chains.ts';
import {
  isSongId,
  LONGEST_NAME,
  LONGEST_SONG,
  SHORTEST_BEATS,
  type SongArrangement,
  trackKinds,
} from './arrangement.ts';
import { isInstrumentId, voiceRanges } from './instruments.ts';

export const MOST_CLIPS = 10_000;
const MOST_NOTES = 100_000;
/** Beats by which rounding may carry something past its end. */
const SLACK = 0.0001;

const isName = isTextUpTo(LONGEST_NAME);
const isPitch = isWholeWithin(0, 127);
const isVelocity = isWithin(0.001, 1);

/** What the song shares with `checked`, one that was found sound before, isn't gone through again. */
export function validateSongArrangement(song: unknown, checked?: SongArrangement): asserts song is SongArrangement {
  const { version, name, tempo, length, loop, loopStart, loopEnd, metronome, tracks, clips } = asRecord(song);
  refuseUnless(
    version === 1 &&
      isName(name) &&
      isWithin(20, 300)(tempo) &&
      isWithin(1, LONGEST_SONG)(length) &&
      isWithin(0, length)(loopStart) &&
      isWithin(loopStart + SHORTEST_BEATS, length)(loopEnd) &&
      isFlag(loop) &&
      isFlag(metronome) &&
      isRecord(tracks) &&
      Object.keys(tracks).length <= 2048 &&
      Array.isArray(clips) &&
      clips.length <= MOST_CLIPS,
    'Invalid song arrangement',
  );
  const soundPlugins = new Set<unknown>(Object.values(checked?.tracks ?? {}).map(({ plugin }) => plugin));
  for (const [id, track] of Object.entries(tracks)) validateTrack(id, asRecord(track), soundPlugins);

  const soundClips = new Set<unknown>(checked?.clips);
  const ids = new Set<string>();
  let noteCount = 0;
  for (const entry of clips) {
    const clip = asRecord(entry);
    const { id, track, notes } = clip;
    refuseUnless(
      isSongId(id) &&
        !ids.has(id) &&
        isSongId(track) &&
        Object.hasOwn(tracks, track) &&
        isName(clip.name) &&
        liesWithin(length, clip.start, clip.length) &&
        isWithin(0, 86_400)(clip.offset) &&
        isFlag(clip.muted) &&
        isOptional(isSongId)(clip.asset) &&
        Array.isArray(notes) &&
        noteCount + notes.length <= MOST_NOTES,
      'Invalid song clip',
    );
    ids.add(id);
    noteCount += notes.length;
    if (!soundClips.has(entry)) validateTakeAndNotes(clip, notes);
  }
}

const liesWithin = (room: number, start: unknown, length: unknown): boolean =>
  isWithin(0, room)(start) && isWithin(SHORTEST_BEATS, room)(length) && start + length <= room + SLACK;

function validateTrack(id: string, track: Loose, soundPlugins: ReadonlySet<unknown>): void {
  const { voice, plugin } = track;
  refuseUnless(
    isSongId(id) &&
      !['__proto__', 'constructor', 'prototype'].includes(id) &&
      isOneOf(trackKinds)(track.kind) &&
      isInstrumentId(track.instrument) &&
      isFlag(track.armed) &&
      isFlag(track.monitor) &&
      isTextUpTo(1024)(track.midiPort) &&
      isWholeWithin(0, 16)(track.midiChannel),
    'Invalid song track',
  );
  const isVoiceSetting = ([key, value]: [string, unknown]) =>
    Object.entries(voiceRanges).some(([known, range]) => known === key && isWithin(...range)(value));
  refuseUnless(
    voice === undefined || (isRecord(voice) && Object.entries(voice).every(isVoiceSetting)),
    'Invalid instrument voice',
  );
  if (plugin !== undefined && !soundPlugins.has(plugin)) validateVst3Chains({ instrument: [plugin] });
}

function validateTakeAndNotes({ takeGroup, takeIndex, length: room }: Loose, notes: readonly unknown[]): void {
  refuseUnless(
    isOptional(isSongId)(takeGroup) && isOptional(isWholeWithin(0, Number.MAX_SAFE_INTEGER))(takeIndex),
    'Invalid recording take',
  );
  const ids = new Set<string>();
  for (const note of notes) {
    const { id, beat, length, pitch, velocity } = asRecord(note);
    refuseUnless(
      isSongId(id) && !ids.has(id) && liesWithin(Number(room), beat, length) && isPitch(pitch) && isVelocity(velocity),
      'Invalid MIDI note',
    );
    ids.add(id);
  }
}
