import { Endings } from '../../../shared/endings.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { takeRecorder } from '../../recorder/engine/recorder.ts';
import type { TakeRecorder } from '../../recorder/engine/take-recorder.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import type { Engine, EngineMaker, Engines } from '../../shell/engines.ts';
import { type SongClip, snapToGrid, wholeBars } from '../model/arrangement.ts';
import { addClip, lengthenTo, type SongEdit } from '../model/song-edits.ts';
import { type SongEngine, songEngine } from './song-engine.ts';
import { type SongFiles, songFiles } from './song-files.ts';
import { type SongKeyboard, songKeyboard } from './song-keyboard.ts';
import { isRecorderFree, type SongRecording, songRecording } from './song-recording.ts';
import { type SongTracks, songTracks } from './song-tracks.ts';
import { type StudioView, studioView } from './studio-view.ts';
import { silentVoice, type VoiceHandle } from './synth-voice.ts';

/** What the studio's buttons, menus and keys share. */
export class Studio implements Engine {
  readonly engine: SongEngine;
  readonly view: StudioView;
  readonly tracks: SongTracks;
  readonly files: SongFiles;
  readonly keyboard: SongKeyboard;
  readonly recording: SongRecording;
  readonly recorder: TakeRecorder;

  constructor(engines: Engines) {
    this.engine = engines.get(songEngine);
    this.view = engines.get(studioView);
    this.tracks = engines.get(songTracks);
    this.files = engines.get(songFiles);
    this.keyboard = engines.get(songKeyboard);
    this.recording = engines.get(songRecording);
    this.recorder = engines.get(takeRecorder);
  }

  get isBusy(): boolean {
    return this.view.status.get().isBusy;
  }

  /** Also while the song plays along with a loop take. */
  get isRecording(): boolean {
    return this.engine.captureActive;
  }

  /** The song isn't edited meanwhile. */
  get studioLocked(): boolean {
    return this.isBusy || this.engine.playsOrRecords;
  }

  get selectedClip(): SongClip | undefined {
    const { clip } = this.view.get();
    return clip === undefined ? undefined : this.engine.song.clips.find(({ id }) => id === clip);
  }

  /** The cursor, on the grid. */
  get snappedCursor(): number {
    return snapToGrid(this.engine.position, this.view.get().grid);
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    return new Endings(
      [this.engine, this.view, this.view.status, this.recording.run].map((part) => part.subscribe(listener)),
    ).end;
  };

  run(task: () => unknown): void {
    void this.view.runStudioTask(task);
  }

  /** For controls: what the song's rules refuse just doesn't happen. */
  edit(change: SongEdit): void {
    try {
      this.engine.edit(change);
    } catch (problem) {
      if (!(problem instanceof Refusal)) throw problem;
    }
  }

  /** Behind the clip. The copy is selected: the next one follows it. */
  duplicate(copyOf: SongEdit): void {
    const { clips } = this.engine.song;
    this.edit(copyOf);
    const copy = this.engine.song.clips.at(-1);
    if (copy && !clips.includes(copy)) this.view.change({ track: copy.track, clip: copy.id });
  }

  addMidiClip(track: string, name: string, start: number): void {
    const id = randomUuid();
    this.edit(addClip({ id, track, name, start }));
    this.view.change({ track, clip: id });
  }

  /** Beyond its end, the song grows first. */
  seek(beat: number): void {
    if (beat > this.engine.song.length) this.edit(lengthenTo(wholeBars(beat + 32)));
    this.engine.seek(beat);
  }

  playOrPause(): void {
    this.run(async () => {
      if (this.engine.state === 'playing') return this.engine.pause();
      refuseUnless(isRecorderFree(this.recorder), 'Stop the take recorder first');
      await this.tracks.prepareStudioEngine();
      await this.engine.play();
    });
  }

  stop(): void {
    this.run(() => (this.recording.run.get() ? this.recording.finishSongRecording() : this.engine.stop()));
  }

  record(masterMix: boolean): void {
    this.run(() => this.recording.startSongRecording(masterMix));
  }

  /** Sounds a note on the selected track. It locks nothing: the next note may be drawn already. */
  async preview(pitch: number, seconds: number): Promise<VoiceHandle> {
    const { track = '', velocity } = this.view.get();
    try {
      await this.tracks.prepareStudioEngine();
      return this.engine.note(track, pitch, velocity, undefined, seconds);
    } catch (problem) {
      this.view.report(problem);
      return silentVoice;
    }
  }

  /** A track that has just been given an instrument, with its notes. */
  showInstrument(track: string): void {
    const { tracks, clips } = this.engine.song;
    const clip = clips.find((one) => one.track === track && !one.asset)?.id;
    if (tracks[track]) this.view.change({ track, clip, wanted: 'track-editor' });
  }

  close(): void {}
}

export const studio: EngineMaker<Studio> = (_shell, _services, engines) => new Studio(engines);
