import { randomUuid } from '../../shell/engine/moment.ts';
import { isPlayedLive, type SongTrack } from '../model/arrangement.ts';
import { type HeldNote, recordNote } from '../model/recorded-notes.ts';
import { passAt, startOfPass } from '../model/transport.ts';
import type { SongEngine } from './song-engine.ts';
import type { VoiceHandle } from './synth-voice.ts';

const [NOTE_OFF, NOTE_ON, CONTROL, BEND] = [0x80, 0x90, 0xb0, 0xe0];
const SUSTAIN_PEDAL = 64;
/** Seconds after which a note ends whose key never came up. */
const LONGEST_NOTE = 600;

type LiveNote = {
  /** Port and channel. */
  readonly from: string;
  readonly pitch: number;
  readonly voice: VoiceHandle;
  /** There while it is being recorded. */
  held: HeldNote | undefined;
  /** Its key is up, and it waits for the pedal. */
  isReleased: boolean;
};

/** What keyboards play on the song's tracks, and its way into clips while the song records. */
export class LiveMidi {
  recording = false;
  /** The `takeGroup` of what the last recording made. */
  recordGroup = '';
  readonly #engine: SongEngine;
  readonly #live = new Set<LiveNote>();
  /** Ports and channels whose pedal is down. */
  readonly #sustained = new Set<string>();

  constructor(engine: SongEngine) {
    this.#engine = engine;
  }

  beginRecording(): void {
    this.recordGroup = randomUuid();
    this.recording = true;
  }

  /** Whether a track listens to it. */
  isHeard([first = 0]: readonly number[], port: string): boolean {
    return this.#listeners(port, first & 0x0f).length > 0;
  }

  /** Answers whether a track listens to it. A `grid` above 0 quantizes the starts of what is recorded. */
  receive([first = 0, number = 0, third = 0]: readonly number[], port: string, grid: number): boolean {
    const [status, channel, value] = [first & 0xf0, first & 0x0f, third / 127];
    if (![NOTE_OFF, NOTE_ON, CONTROL, BEND].includes(status)) return false;
    const from = `${port}:${channel}`;
    const tracks = this.#listeners(port, channel);
    // Also when no track listens any more: a note that began must be able to end.
    const ofKey = (note: LiveNote) => note.from === from && note.pitch === number;

    if (status === NOTE_ON && value > 0) {
      this.#finish(ofKey, grid);
      if (tracks.some(([id, { plugin }]) => plugin && this.#engine.native.isWanting(id))) this.#engine.wakePlugins();
      for (const [id, { armed }] of tracks) {
        const start = this.#engine.absolute();
        const held = this.recording && armed ? { track: id, pitch: number, velocity: value, start } : undefined;
        const voice = this.#engine.note(id, number, value, undefined, LONGEST_NOTE, channel);
        this.#live.add({ from, pitch: number, voice, held, isReleased: false });
      }
    } else if (status === NOTE_ON || status === NOTE_OFF) {
      if (!this.#sustained.has(from)) this.#finish(ofKey, grid);
      else for (const note of this.#live) note.isReleased ||= ofKey(note);
    } else if (status === CONTROL && number === SUSTAIN_PEDAL) {
      if (value >= 0.5) this.#sustained.add(from);
      else {
        this.#sustained.delete(from);
        this.#finish((note) => note.from === from && note.isReleased, grid);
      }
    } else {
      for (const [id, { monitor }] of tracks) {
        const instrument = monitor ? this.#engine.native.get(id) : undefined;
        if (status === CONTROL) instrument?.control(number, value, channel);
        else instrument?.bend((third * 128 + number) / 16_383, channel);
      }
    }
    return tracks.length > 0;
  }

  /** A note that is held while the loop turns is written so far, and goes on in the new pass. */
  flushHeld(): void {
    const { song } = this.#engine;
    if (!this.recording || !song.loop) return;
    const start = startOfPass(song, passAt(song, this.#engine.absolute()));
    for (const note of this.#live) {
      const { held } = note;
      if (!held || held.start >= start) continue;
      note.held = { ...held, start };
      this.#engine.edit(recordNote(held, start, 0, this.recordGroup));
    }
  }

  /** Ends the recording, with what is still held in it. */
  finishMidi(): void {
    try {
      this.#finish(() => true, 0);
    } finally {
      this.recording = false;
    }
  }

  /** Ends every note, and forgets the pedals. */
  releaseAll(): void {
    this.#sustained.clear();
    this.#finish(() => true, 0);
  }

  #listeners(port: string, channel: number): readonly (readonly [string, SongTrack])[] {
    return Object.entries(this.#engine.song.tracks).filter(([, track]) => {
      const { midiPort, midiChannel } = track;
      const isMeant = ['all', port].includes(midiPort) && [0, channel + 1].includes(midiChannel);
      return isMeant && isPlayedLive(track, this.recording);
    });
  }

  /** All fall silent before any is written, which can fail. */
  #finish(isMeant: (note: LiveNote) => boolean, grid: number): void {
    const ending = [...this.#live].filter(isMeant);
    for (const note of ending) {
      note.voice.stop();
      this.#live.delete(note);
    }
    const end = this.#engine.absolute();
    for (const { held } of ending) if (held) this.#engine.edit(recordNote(held, end, grid, this.recordGroup));
  }
}
