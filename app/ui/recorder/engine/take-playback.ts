import { clamp } from '../../../shared/clamp.ts';
import type { Multitrack } from '../../../shared/multitrack.ts';
import { messageOf, refuseUnless } from '../../../shared/refusal.ts';
import type { OpenTake } from '../../../shared/take-manifest.ts';
import type { TakePlaybackTarget } from '../../mixer/engine/take-preparation.ts';
import { Turns } from '../../shell/engine/turns.ts';
import { type TimeRange, wrapToRange } from '../../song/model/time.ts';
import {
  chosenPass,
  type LoopPass,
  loopSeconds,
  passesOf,
  type TrackEdit,
  type TrackEdits,
} from '../model/loop-passes.ts';
import { PiecePlayer, type Voice } from './piece-player.ts';

const TICK_MS = 50;

/** What the mixer has lent to a take. `restore` gives the live inputs back. */
type Stage = {
  readonly context: AudioContext;
  readonly targets: readonly TakePlaybackTarget[];
  readonly restore: () => unknown;
};

type Run = { readonly player: PiecePlayer; readonly from: number; readonly ticking: ReturnType<typeof setInterval> };

/** Plays a take in place of live inputs. Times are seconds of take time, which for a loop take is one loop. */
export class TakePlayback {
  take: OpenTake | undefined;
  /** None unless it is a loop take. */
  passes: readonly LoopPass[] = [];
  /** While it is paused, the live inputs are still off. */
  state: 'stopped' | 'playing' | 'paused' = 'stopped';
  position = 0;
  message = '';
  /** Why it stopped by itself. Stays until it plays again, or holds another take. */
  failure = '';
  loop = false;
  range: TimeRange = { start: 0, end: 0 };
  edits: TrackEdits = {};
  readonly #multitrack: Multitrack | undefined;
  readonly #notify: () => void;
  #stage: Stage | undefined;
  #run: Run | undefined;
  readonly #starts = new Turns();

  constructor(multitrack: Multitrack | undefined, notify: () => void) {
    this.#multitrack = multitrack;
    this.#notify = notify;
  }

  /** The tracks whose place it has taken. */
  get ids(): ReadonlySet<string> {
    return new Set(this.#stage?.targets.map(({ id }) => id));
  }

  /** The one that somebody chooses, or else the host's last. Nothing when the dialog was cancelled. */
  async load(withDialog = false): Promise<OpenTake | null> {
    this.stop();
    const take = await this.#host({ op: withDialog ? 'open-playback' : 'last-playback' });
    if (take) this.hold(take);
    return take;
  }

  async loadSaved(file: string): Promise<OpenTake> {
    this.stop();
    const take = await this.#host({ op: 'restore-playback', file });
    this.hold(take);
    return take;
  }

  /** Makes it the take, as it was recorded: no edits, all of it, looped if it is a loop take. */
  hold(take: OpenTake | undefined): void {
    this.passes = take ? passesOf(take.frames, take.sampleRate, take.loopCapture) : [];
    this.take = take;
    this.edits = {};
    this.range = { start: 0, end: this.duration() };
    this.loop = take?.loopCapture !== undefined;
    this.failure = '';
    this.message =
      take?.tap === 'processed'
        ? 'Printed take: recorded effects are already included; current mixer effects also apply.'
        : 'Playback uses the current mixer and effects.';
    this.stop();
  }

  duration(): number {
    const { take } = this;
    if (!take) return 0;
    return take.loopCapture ? loopSeconds(take.loopCapture) : take.frames / take.sampleRate;
  }

  /** Loops it. */
  setRange(start: number, end: number): void {
    refuseUnless(start >= 0 && start < end && end <= this.duration() + 1e-6, 'Select a range inside this take');
    this.stop(false);
    this.range = { start, end };
    this.loop = true;
    this.position = start;
    this.#notify();
  }

  selectTake(id: string, index: number): void {
    this.edit(id, { take: index });
  }

  edit(id: string, change: TrackEdit): void {
    this.edits = { ...this.edits, [id]: { ...this.edits[id], ...change } };
    this.stop(false);
  }

  /** Where it is heard at this moment. */
  current(): number {
    if (!this.#run) return this.position;
    const time = this.#run.from + this.#run.player.elapsed;
    return this.#loops ? wrapToRange(time, this.range) : Math.min(this.duration(), time);
  }

  /** Once it has the stage, every failure gives the live inputs back. */
  async play(context: AudioContext, targets: Stage['targets'], restore: Stage['restore']): Promise<void> {
    const { take } = this;
    refuseUnless(
      take !== undefined && take.frames > 0 && targets.length > 0,
      'No recorded source tracks match this mixer',
    );
    if (this.state === 'playing') return;
    this.#cancel();
    const isNewest = this.#starts.watch();
    this.#stage = { context, targets, restore };
    this.failure = '';
    try {
      await context.resume();
      refuseUnless(isNewest(), 'Playback start canceled');
      await this.#begin(take, context, targets).pump();
    } catch (problem) {
      if (isNewest()) this.fail(messageOf(problem));
      throw problem;
    }
  }

  pause(): void {
    if (this.state !== 'playing') return;
    this.position = this.current();
    this.#cancel();
    this.state = 'paused';
    this.#notify();
  }

  seek(seconds: number): void {
    const stage = this.state === 'playing' ? this.#stage : undefined;
    this.pause();
    this.position = clamp(seconds, 0, this.duration());
    this.#notify();
    // A failure stands in `failure`.
    if (stage) this.play(stage.context, stage.targets, stage.restore).catch(() => {});
  }

  stop(resetsPosition = true): void {
    const stage = this.#stage;
    this.#cancel();
    this.#stage = undefined;
    this.state = 'stopped';
    if (resetsPosition) this.position = 0;
    stage?.restore();
    this.#notify();
  }

  fail(reason: string): void {
    this.failure = reason;
    this.stop(false);
  }

  get #host(): Multitrack {
    refuseUnless(this.#multitrack !== undefined, 'Playback requires Corvellan Desktop');
    return this.#multitrack;
  }

  get #loops(): boolean {
    return this.loop && this.range.end > this.range.start;
  }

  #begin(take: OpenTake, context: AudioContext, targets: Stage['targets']): PiecePlayer {
    const loops = this.#loops;
    const range = loops ? this.range : { start: 0, end: this.duration() };
    if (this.position < range.start || this.position >= range.end) this.position = range.start;
    const { position } = this;
    const voices = targets.flatMap(({ id, node }): Voice[] => {
      const track = take.tracks.find((one) => one.id === id);
      const { start, frames } = chosenPass(this.passes, this.edits[id]) ?? { start: 0, frames: take.frames };
      return track && !this.edits[id]?.muted ? [{ id, node, channels: track.channels, start, frames }] : [];
    });
    const player = new PiecePlayer(this.#host, context, { take, voices, position, range, loops });
    this.#run = { player, from: position, ticking: setInterval(() => this.#tick(player), TICK_MS) };
    this.state = 'playing';
    this.#notify();
    return player;
  }

  #tick(player: PiecePlayer): void {
    this.position = this.current();
    if (!this.#loops && this.position >= this.duration()) this.stop(false);
    else {
      player.pump().catch((problem) => this.#run?.player === player && this.fail(messageOf(problem)));
      this.#notify();
    }
  }

  #cancel(): void {
    this.#starts.take();
    clearInterval(this.#run?.ticking);
    this.#run?.player.cancel();
    this.#run = undefined;
  }
}
