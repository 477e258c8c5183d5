import { Endings, orUndo } from '../../../shared/endings.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { until } from '../../../shared/waiting.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import { prepareTrackRecording } from '../../mixer/engine/take-preparation.ts';
import { vst3Rack } from '../../mixer/engine/vst3-inserts.ts';
import type { AudioChannel } from '../../mixer/model/channel.ts';
import { channelRole, receivesOf } from '../../mixer/model/routing.ts';
import { takeRecorder } from '../../recorder/engine/recorder.ts';
import { FILES_KEPT, type TakeRecorder } from '../../recorder/engine/take-recorder.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
import { wholeBars } from '../model/arrangement.ts';
import { lengthenTo } from '../model/song-edits.ts';
import { type SongEngine, songEngine } from './song-engine.ts';
import { takeIntoClips } from './song-takes.ts';
import { type SongTracks, songTracks } from './song-tracks.ts';
import { type StudioView, type StudioViewState, studioView } from './studio-view.ts';

export type SongRecordingRun = {
  readonly masterMix: boolean;
  /** The take recorder runs too; not when only notes are recorded. */
  readonly hasAudio: boolean;
  /** The beat at which the kept audio begins, and the seconds that the files hold before it. */
  readonly captureOrigin: number;
  readonly captureSkip: number;
  /** How often plug-ins had been late before the first beat. */
  readonly lateBefore: number;
};

type World = {
  readonly engine: SongEngine;
  readonly tracks: SongTracks;
  readonly view: StudioView;
  readonly recorder: TakeRecorder;
  /** The names of those tracks that hear nothing. */
  deafAmong(ids: readonly string[]): readonly string[];
  sourcesOf(ids: readonly string[], tap: StudioViewState['tap']): ReturnType<typeof prepareTrackRecording>;
  /** How often plug-ins, of instruments or effects, have stopped or come too late. */
  lateSounds(): number;
  say(sentence: string): void;
};

const LOOK_MS = 25;

export const isRecorderFree = ({ status, playback }: TakeRecorder): boolean =>
  status.state === 'idle' && playback.state === 'stopped';

/** Records the armed tracks into the song, or the whole song into one file. It finishes by itself when either side stops. */
export class SongRecording implements Engine {
  /** There from the start until the finish is complete. */
  readonly run = new Signal<SongRecordingRun | undefined>(undefined);
  readonly close: () => void;
  readonly #world: World;
  /** Between start and finish: only then can anything end it. */
  #isRolling = false;

  constructor(world: World) {
    this.#world = world;
    this.close = new Endings(
      [world.engine, world.recorder].map((side) => side.subscribe(() => this.#finishIfOver())),
    ).end;
  }

  async startSongRecording(masterMix: boolean): Promise<void> {
    const { engine, tracks, view, recorder } = this.#world;
    const { song } = engine;
    const tap = masterMix ? 'processed' : view.get().tap;
    const armed = Object.entries(song.tracks).filter(([, track]) => track.armed);
    const microphones = armed.filter(([, { kind }]) => kind === 'audio');
    refuseUnless(isRecorderFree(recorder), 'Stop the take recorder before song recording');
    refuseUnless(!masterMix || !song.loop, 'Disable Loop before recording a master mix');
    refuseUnless(masterMix || armed.length > 0, 'Arm an audio or MIDI track first');
    refuseUnless(
      masterMix || tap === 'raw' || microphones.every(([, { monitor }]) => monitor),
      'Enable input monitoring for processed recording, or choose Clean input',
    );
    const deaf = masterMix ? [] : this.#world.deafAmong(microphones.map(([id]) => id));
    refuseUnless(deaf.length === 0, `Choose an input first, and switch it on: ${deaf.join(', ')}`);
    await tracks.prepareStudioEngine();
    const start = masterMix ? 0 : song.loop ? song.loopStart : engine.position;
    // From its very end, the song would play from its beginning.
    if (start >= song.length) engine.amend(lengthenTo(wholeBars(start + 32)));
    engine.seek(start);
    const ids = masterMix ? ['master'] : microphones.map(([id]) => id);
    if (ids.length > 0) await this.#readyRecorder(ids, tap, masterMix ? 'Mix' : 'Take');

    const hasAudio = ids.length > 0;
    const run = { masterMix, hasAudio, captureOrigin: start, captureSkip: 0, lateBefore: 0 };
    this.run.set(run);
    await orUndo(
      () => this.#roll(run),
      async () => {
        engine.stop(false);
        if (run.hasAudio) await recorder.stop();
        this.#end();
      },
    );
    this.#isRolling = true;
    this.#finishIfOver();
  }

  async finishSongRecording(): Promise<void> {
    const { engine, recorder, say } = this.#world;
    const run = this.run.get();
    if (!run || !this.#isRolling) return;
    this.#isRolling = false;
    try {
      // It writes what is held, and goes on where that fails: the audio is still to be saved.
      if (engine.state === 'playing') engine.pause();
      engine.midi.finishMidi();
      if (run.masterMix) await this.#letRing();
      const take = run.hasAudio ? await recorder.stop() : undefined;
      if (take && !run.masterMix) await takeIntoClips(engine, recorder, take, run);
      engine.message = this.#lastWord(run);
      // Live may be in front.
      say(engine.message);
    } catch (problem) {
      say(sentenceOf(problem, 'The recording could not be brought into the song'));
      throw problem;
    } finally {
      this.#end();
    }
  }

  async #readyRecorder(ids: readonly string[], tap: StudioViewState['tap'], kind: 'Mix' | 'Take'): Promise<void> {
    const { engine, recorder, sourcesOf } = this.#world;
    await recorder.askHost();
    if (!recorder.status.folder) await recorder.choose();
    const { context, tracks, unheard } = await sourcesOf(ids, tap);
    // A mix is the song's, whoever of the desk is silent.
    refuseUnless(
      kind === 'Mix' || unheard.length === 0,
      `No sound to record: the input of ${unheard.join(', ')} isn’t open`,
    );
    const { name, loop, tempo, loopStart: start, loopEnd: end } = engine.song;
    recorder.captureRange = loop ? { tempo, start, end } : undefined;
    await recorder.start(context, tracks, `${name} ${kind}`, tap, true);
  }

  async #roll(run: SongRecordingRun): Promise<void> {
    const { engine, recorder } = this.#world;
    engine.captureActive = true;
    if (!run.masterMix) engine.midi.beginRecording();
    await engine.play((time) => run.hasAudio && recorder.beginAt(time));
    refuseUnless(engine.state === 'playing', engine.failure || 'Song playback did not start');
    if (!run.hasAudio) return;
    const { startTime, song } = engine;
    await until({ restMs: LOOK_MS, tries: 20 }, () => recorder.captureTime !== undefined);
    // The recorder delays every input to the slowest: its first frame was sung that much earlier.
    const early = startTime - ((recorder.captureTime ?? startTime) - recorder.captureLatency);
    const captureOrigin = run.captureOrigin + (Math.max(0, -early) * song.tempo) / 60;
    this.run.set({ ...run, captureOrigin, captureSkip: Math.max(0, early), lateBefore: this.#world.lateSounds() });
  }

  /** By the audio clock, which on a busy computer is behind every other. */
  async #letRing(): Promise<void> {
    const { engine, view, recorder } = this.#world;
    const { context } = engine;
    const end = (context?.currentTime ?? 0) + view.get().mixTail;
    const rings = () => context?.state === 'running' && context.currentTime < end && recorder.status.state !== 'idle';
    await until({ restMs: LOOK_MS }, () => !rings());
  }

  #finishIfOver(): void {
    const { engine, view, recorder } = this.#world;
    if (!this.#isRolling) return;
    const isOver = engine.state !== 'playing' || (this.run.get()?.hasAudio && recorder.status.state === 'idle');
    if (isOver) void view.runStudioTask(() => this.finishSongRecording());
  }

  #lastWord({ masterMix, hasAudio, lateBefore }: SongRecordingRun): string {
    const { engine, recorder, lateSounds } = this.#world;
    const reason = (hasAudio && recorder.failure) || engine.failure;
    if (reason)
      return `Recording stopped: ${reason}${hasAudio && !reason.endsWith(FILES_KEPT) ? `; ${FILES_KEPT}` : ''}`;
    const late = lateSounds() - lateBefore;
    if (masterMix && late > 0)
      return `The master mix has gaps: plugins stopped or came too late (${late}×). Its WAV is in the recording folder; record it again`;
    return masterMix ? 'Master mix saved as WAV in the recording folder' : 'Take saved; audio and MIDI remain editable';
  }

  #end(): void {
    const { engine } = this.#world;
    if (engine.state === 'playing') engine.stop(false);
    engine.captureActive = false;
    engine.restoreMonitoring();
    this.run.set(undefined);
    engine.notify();
  }
}

export const songRecording: EngineMaker<SongRecording> = (shell, _, engines) =>
  new SongRecording({
    engine: engines.get(songEngine),
    tracks: engines.get(songTracks),
    view: engines.get(studioView),
    recorder: engines.get(takeRecorder),
    deafAmong(ids) {
      const { channels, routing } = shell.state.mixer;
      const hears = ({ id, inputSource, armed }: AudioChannel) =>
        (armed && inputSource !== 'none') || channelRole(routing, id) !== 'track' || receivesOf(routing, id).length > 0;
      return channels.filter((channel) => ids.includes(channel.id) && !hears(channel)).map(({ name }) => name);
    },
    sourcesOf: (ids, tap) => prepareTrackRecording(shell, engines.get(mixerEngine), ids, tap),
    lateSounds: () => engines.get(songEngine).native.late.total + engines.get(vst3Rack).late.total,
    say: shell.say,
  });
