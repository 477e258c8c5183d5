import { orUndo } from '../../../shared/endings.ts';
import { messageOf, Refusal } from '../../../shared/refusal.ts';
import { shortList } from '../../../shared/short-list.ts';
import { type LoopCapture, MOST_TAKE_TRACKS, type OpenTake } from '../../../shared/take-manifest.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import type { MixerEngine } from '../../mixer/engine/mixer-engine.ts';
import { prepareTakePlayback, prepareTrackRecording } from '../../mixer/engine/take-preparation.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import type { EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { chosenPass } from '../model/loop-passes.ts';
import {
  ALL_TRACKS,
  armedTracks,
  newRecorderForm,
  passKey,
  type RecorderForm,
  recorderChannels,
} from '../model/recorder-form.ts';
import { TakeWaveform } from '../model/take-waveform.ts';
import { takeRecorder } from './recorder.ts';
import type { TakeRecorder } from './take-recorder.ts';

/** A song that plays along with a loop take. */
export interface Accompaniment {
  /** Or making clips of its take. No other take starts meanwhile. */
  readonly playing: Pick<Signal<boolean>, 'get' | 'subscribe'>;
  /**
   * Loops those beats, and waits at their start. Answers with the range at the tempo that it will play. `faders`: the
   * tracks that are recorded behind theirs. It refuses if its own clips would be heard there.
   */
  cue(range: LoopCapture, faders: readonly string[]): Promise<LoopCapture>;
  /** Plays and records. Tells beforehand when it starts, on the context's clock, and when it has stopped by itself. */
  begin(onStart: (time: number) => void, onStopped: () => void): Promise<void>;
  /** The take is being saved: what was played is kept. */
  finish(): void;
  /** The take has failed, or the song has stopped. */
  abort(): void;
  /** The program is about to end. */
  close(): void;
}

/** Beside the desk, which every account of this computer shares. */
const ARMED_KEY = 'corvellan-take-tracks-v1';

/** What the recorder's panel holds and does, whether or not it is shown. */
export class RecorderPanel {
  readonly recorder: TakeRecorder;
  readonly form: Signal<RecorderForm>;
  /** One long action runs at a time. Its failure stays until the next one. */
  readonly status = new Status();
  readonly song = new Signal<Accompaniment | undefined>(undefined);
  readonly close: () => void;
  readonly #shell: Shell;
  readonly #mixer: MixerEngine;
  /** The song that plays along now. */
  #accompanying: Accompaniment | undefined;
  #take: OpenTake | undefined;

  constructor(shell: Shell, mixer: MixerEngine, recorder: TakeRecorder, storage: KeyValueStore) {
    this.#shell = shell;
    this.#mixer = mixer;
    this.recorder = recorder;
    this.form = new Signal(newRecorderForm(recorderChannels(shell.state.mixer), storage.get(ARMED_KEY)));
    let { selected } = this.form.get();
    this.form.subscribe(() => {
      if (this.form.get().selected === selected) return;
      selected = this.form.get().selected;
      storage.set(ARMED_KEY, selected).catch(() => {});
    });
    this.close = recorder.subscribe(() => this.#followRecorder());
  }

  get armed(): readonly string[] {
    return armedTracks(this.form.get(), recorderChannels(this.#shell.state.mixer));
  }

  /** Neither a loop nor a song waits for the take: what follows a pause would be out of time with it. */
  get canPause(): boolean {
    return !this.recorder.captureRange && !this.song.get()?.playing.get();
  }

  arm(id: string, isArmed: boolean): void {
    const others = this.armed.filter((one) => one !== id);
    this.form.change({ selected: isArmed ? [...others, id].slice(0, MOST_TAKE_TRACKS) : others });
  }

  chooseFolder(): Promise<void> {
    return this.#guarded(() => this.recorder.choose());
  }

  openTake(): Promise<void> {
    return this.#guarded(async () => {
      const take = await this.recorder.playback.load(true);
      if (!take) return;
      this.recorder.timeline = TakeWaveform.of(take);
      this.form.change({ playbackSource: ALL_TRACKS });
    });
  }

  record(): Promise<void> {
    return this.#guarded(async () => {
      const { recorder } = this;
      const { name, tap, loopTake, loopStart, loopEnd, tempo } = this.form.get();
      const { armed } = this;
      const { context, tracks, unheard } = await prepareTrackRecording(this.#shell, this.#mixer, armed, tap);
      // Beats of the form count from the open take's own first one: the next take records the bars that the ruler shows.
      const first = recorder.playback.take?.loopCapture?.start ?? 0;
      const range = loopTake ? { tempo, start: first + loopStart, end: first + loopEnd } : undefined;
      const song = range && this.song.get();
      recorder.captureRange = range && song ? await song.cue(range, tap === 'processed' ? armed : []) : range;
      this.form.change({ tempo: recorder.captureRange?.tempo ?? tempo });
      await recorder.start(context, tracks, name, tap, song !== undefined);
      this.form.change({ removed: [] });
      if (song) await this.#accompany(song);
      // The others are worth recording, and a device that comes back is heard from then on.
      if (unheard.length > 0) this.#shell.say(`Recording, but the input of ${shortList(unheard)} isn’t open: silence`);
    });
  }

  stopAndSave(): Promise<void> {
    return this.#guarded(async () => {
      this.#partFromSong()?.finish();
      await this.recorder.stop();
    });
  }

  playOrPause(): Promise<void> {
    return this.#guarded(async () => {
      const { playback } = this.recorder;
      const { take } = playback;
      if (!take) return;
      if (playback.state === 'playing') {
        playback.pause();
        // The panel may be closed next, and a microphone wanted.
        return this.#shell.say('Take paused: its live inputs stay silent until Stop playback');
      }
      // What is shown may be a later take that could not be saved.
      this.recorder.timeline = TakeWaveform.of(take);
      const { playbackSource } = this.form.get();
      const stem = playbackSource === ALL_TRACKS ? undefined : playbackSource;
      let restore: (() => Promise<void>) | undefined;
      const play = async (): Promise<void> => {
        const stage = await prepareTakePlayback(this.#shell, this.#mixer, take, stem);
        restore = stage.restore;
        await playback.play(stage.context, stage.targets, restore);
      };
      await orUndo(play, () => {
        playback.stop(false);
        return restore?.();
      });
    });
  }

  setLoop(loop: boolean): void {
    const { playback } = this.recorder;
    const { loopStart, loopEnd, tempo } = this.form.get();
    const duration = playback.duration();
    playback.loop = loop;
    if (loop && playback.take) {
      const [start, end] = [(loopStart * 60) / tempo, Math.min((loopEnd * 60) / tempo, duration)];
      // Of bars that lie beyond the take, or almost, there is nothing to hear.
      playback.range = end - start >= 60 / tempo ? { start, end } : { start: 0, end: duration };
    }
    playback.stop(false);
    this.form.change({ loop });
  }

  /** Beats, of the ruler's tempo. */
  selectLoop(loopStart: number, loopEnd: number): void {
    const { playback } = this.recorder;
    const beat = 60 / (playback.take?.loopCapture ?? this.form.get()).tempo;
    const end = Math.min(loopEnd * beat, playback.duration());
    const start = Math.min(loopStart * beat, Math.max(0, end - beat));
    if (end > start) playback.setRange(start, end);
    this.form.change({ loop: true, loopStart, loopEnd });
  }

  loopWholeTake(): void {
    const { playback } = this.recorder;
    playback.setRange(0, playback.duration());
    this.form.change({ loop: true });
  }

  /** No file is touched. If the pass was the chosen one, the track goes on with its last that is left, or falls silent. */
  hidePass(id: string, index: number): void {
    const { playback } = this.recorder;
    const removed = [...this.form.get().removed, passKey(id, index)];
    const isChosen = (chosenPass(playback.passes, playback.edits[id])?.index ?? index) === index;
    const left = playback.passes.findLast((pass) => !removed.includes(passKey(id, pass.index)));
    if (isChosen) playback.edit(id, left ? { take: left.index } : { muted: true });
    this.form.change({ removed });
  }

  /** For the host, before it ends. */
  async stopAll(): Promise<void> {
    this.#partFromSong()?.finish();
    this.song.get()?.close();
    this.recorder.playback.stop();
    await this.recorder.stop();
  }

  async #accompany(song: Accompaniment): Promise<void> {
    const end = () => {
      this.#partFromSong()?.abort();
      return this.recorder.stop();
    };
    this.#accompanying = song;
    const begin = (time: number) => this.recorder.beginAt(time);
    await orUndo(() => song.begin(begin, () => this.#accompanying && void end()), end);
  }

  #partFromSong(): Accompaniment | undefined {
    const song = this.#accompanying;
    this.#accompanying = undefined;
    return song;
  }

  #followRecorder(): void {
    const { status, playback } = this.recorder;
    if (status.state === 'idle') this.#partFromSong()?.abort();
    const { take } = playback;
    if (take === this.#take) return;
    this.#take = take;
    if (!take) return;
    const { loopCapture: loop, tracks } = take;
    const { playbackSource } = this.form.get();
    this.form.change({
      removed: [],
      playbackSource: tracks.some(({ id }) => id === playbackSource) ? playbackSource : ALL_TRACKS,
      loop: loop !== undefined,
      ...(loop && { tempo: loop.tempo, loopStart: 0, loopEnd: loop.end - loop.start }),
    });
  }

  async #guarded(work: () => Promise<void>): Promise<void> {
    if (this.status.get().isBusy) return;
    await this.status.attempt(async (say) => {
      say('');
      try {
        await work();
      } catch (problem) {
        // That a disk is full, only the system's own words tell.
        throw new Refusal(messageOf(problem));
      }
    }, 'The recorder could not do that');
  }
}

export const recorderPanel: EngineMaker<RecorderPanel> = (shell, { storage }, engines) =>
  new RecorderPanel(shell, engines.get(mixerEngine), engines.get(takeRecorder), storage);
