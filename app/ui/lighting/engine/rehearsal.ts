/*
 * Plays a cue through an engine of its own and publishes what it would do, for a dialog to show.
 * `go` starts the engine and a timer; each step advances it and publishes view, output and
 * sentence together, until the status is no longer running. Stop, undo and a changed cue end in
 * the same publishing step, which also clears the timer.
 */
import type { LightingShow } from '../../../shared/lighting/show.ts';
import { messageOf } from '../../../shared/refusal.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { RehearsalEngine } from '../model/rehearsal/rehearsal-engine.ts';

const STEP_MS = 50;

const outcomes = {
  running: 'Rehearsing / live outputs unchanged',
  partial: 'Presentation rehearsed / lighting scene missing',
  complete: 'Rehearsal complete / live outputs unchanged',
};

/** One sitting of the rehearsal dialog. It is handed neither the store nor the console, and so can't reach the stage. */
export class Rehearsal {
  readonly #engine = new RehearsalEngine();
  /** Grows whenever the cue or the show changes. */
  #revision = 0;
  #output: ProgramState | undefined;
  #outputBefore: ProgramState | undefined;
  #stepping: ReturnType<typeof setInterval> | undefined;
  readonly status = new Status('Rehearsal ready / live outputs unchanged');
  /**
   * Must stay below the fields that `#sight` reads: initialisers run in order, and reading a
   * private field before its own has run throws.
   */
  readonly state = new Signal(this.#sight());

  /** `revision`: that of the state which the operator saw. */
  go(cue: Cue, show: LightingShow, presentation: ProgramState, revision: number): void {
    try {
      this.#engine.start(cue.id, cue.serviceCue, show, revision, this.#revision, performance.now());
    } catch (problem) {
      this.#show();
      this.status.fail(messageOf(problem, 'Rehearsal failed'));
      return;
    }
    // Reached only if the start succeeded, so a refused one leaves the output alone. With A shown
    // and B coming, B is shown and A kept; `undo` then shows A and keeps nothing.
    [this.#outputBefore, this.#output] = [this.#output, presentation];
    // A second `go` during a run reuses the timer. It has to exist before the first step, which
    // may already find the rehearsal finished and clear it.
    this.#stepping ??= setInterval(() => this.#step(), STEP_MS);
    this.#step();
  }

  stop(): void {
    this.#engine.stop(performance.now());
    this.#tell('Rehearsal stopped / live outputs unchanged');
  }

  undo(): void {
    this.#engine.undo(performance.now());
    [this.#output, this.#outputBefore] = [this.#outputBefore, undefined];
    this.#tell('Previous rehearsal restored / live outputs unchanged');
  }

  /** The cue or the show is another one. */
  changed(): void {
    // Read before the engine is stopped, as the sentence below depends on it.
    const wasRunning = this.#engine.view.status === 'running';
    this.#revision += 1;
    this.#engine.stop(performance.now());
    this.#tell(
      wasRunning
        ? 'Cue changed / running rehearsal stopped; held output unchanged'
        : 'Cue changes ready / held rehearsal and live outputs unchanged',
    );
  }

  close(): void {
    clearInterval(this.#stepping);
    // `go` starts a timer only where this is undefined, so a cleared handle left here would keep
    // the next rehearsal from stepping.
    this.#stepping = undefined;
  }

  #step(): void {
    this.#engine.advance(performance.now());
    const { status } = this.#engine.view;
    this.#tell(outcomes[status === 'running' || status === 'partial' ? status : 'complete']);
  }

  #tell(sentence: string): void {
    this.#show();
    this.status.say(sentence);
  }

  #show(): void {
    if (this.#engine.view.status !== 'running') this.close();
    this.state.set(this.#sight());
  }

  #sight() {
    const { view, log, canUndo } = this.#engine;
    return { view, log, canUndo, output: this.#output, revision: this.#revision };
  }
}
