import {
  growingAs,
  isAnyList,
  isAnyRecord,
  isAnything,
  isFlag,
  isListOf,
  isNumber,
  isOneOf,
  isOptional,
  isRecordOf,
  isRecordWithEach,
  isTextUpTo,
  isWholeWithin,
  isWithin,
  passes,
} from '../../../shared/check.ts';
import { isRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { isVst3Insert, validateVst3Chains } from '../../../shared/vst3-chains.ts';
import {
  isSongId,
  LONGEST_NAME,
  LONGEST_SONG,
  SHORTEST_BEATS,
  type SongArrangement,
  type SongClip,
  type SongNote,
  type SongTrack,
  trackKinds,
} from './arrangement.ts';
import { isInstrumentId, voiceRanges } from './instruments.ts';

export const MOST_CLIPS = 10_000;
const MOST_NOTES = 100_000;
/** Beats by which rounding may carry something past its end. */
const SLACK = 0.0001;

const isName = isTextUpTo(LONGEST_NAME);

const isNote = isRecordOf<SongNote>({
  id: isSongId,
  beat: isNumber,
  length: isNumber,
  pitch: isWholeWithin(0, 127),
  velocity: isWithin(0.001, 1),
});

/** Its notes and its take have sentences of their own. */
const isClip = isRecordOf<SongClip>({
  id: isSongId,
  track: isSongId,
  name: isName,
  start: isNumber,
  length: isNumber,
  offset: isWithin(0, 86_400),
  muted: isFlag,
  asset: isOptional(isSongId),
  notes: growingAs(isAnyList, isListOf(isNote)),
  takeGroup: isAnything,
  takeIndex: isAnything,
});

/** Its voice and its plug-in have sentences of their own. */
const isTrack = isRecordOf<SongTrack>({
  kind: isOneOf(trackKinds),
  instrument: isInstrumentId,
  armed: isFlag,
  monitor: isFlag,
  midiPort: isTextUpTo(1024),
  midiChannel: isWholeWithin(0, 16),
  voice: isAnything,
  plugin: growingAs(isAnything, isVst3Insert),
});

const isSongFrame = isRecordOf<SongArrangement>({
  version: isOneOf([1]),
  name: isName,
  tempo: isWithin(20, 300),
  length: isWithin(1, LONGEST_SONG),
  loop: isFlag,
  loopStart: isNumber,
  loopEnd: isNumber,
  metronome: isFlag,
  tracks: growingAs(isAnyRecord, isRecordWithEach(isTrack)),
  clips: growingAs(isAnyList, isListOf(isClip)),
});

/** What the song shares with `checked`, one that was found sound before, isn't gone through again. */
export function validateSongArrangement(song: unknown, checked?: SongArrangement): asserts song is SongArrangement {
  refuseUnless(
    isSongFrame(song) &&
      isWithin(0, song.length)(song.loopStart) &&
      isWithin(song.loopStart + SHORTEST_BEATS, song.length)(song.loopEnd) &&
      Object.keys(song.tracks).length <= 2048 &&
      song.clips.length <= MOST_CLIPS,
    'Invalid song arrangement',
  );
  const { length, tracks, clips } = song;
  const soundPlugins = new Set<unknown>(Object.values(checked?.tracks ?? {}).map(({ plugin }) => plugin));
  for (const [id, track] of Object.entries(tracks)) validateTrack(id, track, soundPlugins);

  const soundClips = new Set<unknown>(checked?.clips);
  const ids = new Set<string>();
  let noteCount = 0;
  for (const clip of clips) {
    const isSound = soundClips.has(clip);
    refuseUnless(
      (isSound || isClip(clip)) &&
        !ids.has(clip.id) &&
        Object.hasOwn(tracks, clip.track) &&
        liesWithin(length, clip.start, clip.length) &&
        noteCount + clip.notes.length <= MOST_NOTES,
      'Invalid song clip',
    );
    ids.add(clip.id);
    noteCount += clip.notes.length;
    if (!isSound) validateTakeAndNotes(clip);
  }
}

const liesWithin = (room: number, start: number, length: number): boolean =>
  isWithin(0, room)(start) && isWithin(SHORTEST_BEATS, room)(length) && start + length <= room + SLACK;

export const isSong = passes<SongArrangement>(validateSongArrangement, isSongFrame);

function validateTrack(id: string, track: SongTrack, soundPlugins: ReadonlySet<unknown>): void {
  refuseUnless(
    isSongId(id) && !['__proto__', 'constructor', 'prototype'].includes(id) && isTrack(track),
    'Invalid song track',
  );
  const { voice, plugin } = track;
  const isVoiceSetting = ([key, value]: [string, unknown]) =>
    Object.entries(voiceRanges).some(([known, range]) => known === key && isWithin(...range)(value));
  refuseUnless(
    voice === undefined || (isRecord(voice) && Object.entries(voice).every(isVoiceSetting)),
    'Invalid instrument voice',
  );
  if (plugin !== undefined && !soundPlugins.has(plugin)) validateVst3Chains({ instrument: [plugin] });
}

function validateTakeAndNotes({ takeGroup, takeIndex, length: room, notes }: SongClip): void {
  refuseUnless(
    isOptional(isSongId)(takeGroup) && isOptional(isWholeWithin(0, Number.MAX_SAFE_INTEGER))(takeIndex),
    'Invalid recording take',
  );
  const ids = new Set<string>();
  for (const note of notes) {
    refuseUnless(isNote(note) && !ids.has(note.id) && liesWithin(room, note.beat, note.length), 'Invalid MIDI note');
    ids.add(note.id);
  }
}
