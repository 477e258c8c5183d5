/*
 * Runs a cue's lighting fade in memory and keeps a short log of what happened. `start` plans the
 * cue and sets up a transition, `advance` moves the view along it whenever the caller tells the
 * time, and `stop` or `undo` breaks it off. Nothing here runs on a timer, so a fade stands still
 * until the next call. Times must not run backwards across any of these calls.
 */
import { completeLook, crossfadeLooks, sceneLook } from '../../../../shared/lighting/looks.ts';
import { type LightingLook, type LightingShow, newLightingShow } from '../../../../shared/lighting/show.ts';
import { validateLightingShow } from '../../../../shared/lighting/validate-show.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { planRehearsalCue } from './plan.ts';

export type RehearsalView = {
  readonly cueId?: string;
  /** As it was at GO. */
  readonly show: LightingShow;
  readonly look: LightingLook;
  readonly status: 'idle' | 'running' | 'complete' | 'partial' | 'stopped';
  readonly progress: number;
};

export type RehearsalEvent = {
  readonly sequence: number;
  readonly cueId?: string;
  readonly outcome: 'started' | 'started-presentation-only' | 'complete' | 'partial' | 'stopped' | 'undone';
  readonly elapsedMs: number;
};

type Transition = {
  readonly from: LightingLook;
  readonly to: LightingLook;
  readonly start: number;
  readonly duration: number;
  readonly partial: boolean;
};

const MOST_EVENTS = 50;

/** Fades a cue's scene on a stage of its own, which no light and no output hears. Is told the time, in milliseconds. */
export class RehearsalEngine {
  view: RehearsalView = { show: newLightingShow(), look: {}, status: 'idle', progress: 0 };
  log: readonly RehearsalEvent[] = [];
  /**
   * The view before the latest GO, and the only step that `undo` can take back.
   */
  #previous: RehearsalView | undefined;
  /**
   * Present only while a fade is under way.
   */
  #transition: Transition | undefined;
  #lastTime = 0;

  get canUndo(): boolean {
    return this.#previous !== undefined;
  }

  /** `revision`: of the cue and the show that the operator saw. A refusal changes nothing. */
  start(
    cueId: string,
    link: unknown,
    show: LightingShow,
    revision: number,
    currentRevision: number,
    now: number,
  ): void {
    // All refusals come before the first change of state, so a refused GO leaves the running fade,
    // view and log as they were.
    refuseUnless(this.#isLater(now), 'Invalid rehearsal clock');
    refuseUnless(revision === currentRevision, 'Cue or show changed; preview again');
    refuseUnless(validateLightingShow(show).length === 0, 'Lighting show is unavailable or invalid');
    const catalog = { presentationIds: [cueId], lightingScenes: show.scenes };
    const { status, issues, lighting } = planRehearsalCue(cueId, link, catalog);
    refuseUnless(status !== 'blocked', issues.join('; '));

    // Brings an earlier fade up to this moment, so the new one starts from the look it has
    // reached, and that look is what `undo` returns to.
    this.advance(now);
    const from = completeLook(show, this.view.look);
    // Without lighting the look fades to itself, over a duration of 0.
    const to = lighting ? sceneLook(show, lighting.sceneId) : from;
    const partial = status === 'partial';
    this.#previous = this.view;
    this.view = { cueId, show, look: from, status: 'running', progress: 0 };
    this.#transition = { from, to, start: now, duration: lighting?.fadeMs ?? 0, partial };
    this.#note(partial ? 'started-presentation-only' : 'started');
    // Shows the first step at once. With a duration of 0 this also ends the cue within `start`.
    this.advance(now);
  }

  advance(now: number): void {
    if (!this.#isLater(now)) return;
    this.#lastTime = now;
    if (!this.#transition) return;
    const { from, to, start, duration, partial } = this.#transition;
    // A fade of 4000 begun at 1000 stands at 0.25 at 2000. A duration of 0 counts as finished,
    // which avoids 0 / 0.
    const progress = duration > 0 ? Math.min(1, (now - start) / duration) : 1;
    this.view = { ...this.view, progress, look: crossfadeLooks(this.view.show, from, to, progress) };
    // The elapsed time is that of the call, so a late call can log more than the fade's duration.
    if (progress === 1) this.#end(partial ? 'partial' : 'complete', now - start);
  }

  stop(now: number): void {
    if (!this.#isLater(now)) return;
    // This may already finish the fade, which is then logged as complete or partial and not as
    // stopped.
    this.advance(now);
    if (this.#transition) this.#end('stopped', now - this.#transition.start);
  }

  /** One GO, no more. */
  undo(now: number): void {
    if (!this.#isLater(now)) return;
    this.stop(now);
    const previous = this.#previous;
    if (!previous) return;
    // A view taken in mid-fade has lost its transition and can't run on, so it comes back as
    // stopped.
    this.view = previous.status === 'running' ? { ...previous, status: 'stopped' } : previous;
    this.#previous = undefined;
    this.#note('undone');
  }

  /**
   * An equal time is allowed, as `start` and `stop` call `advance` with the time they were given.
   */
  #isLater(now: number): boolean {
    return Number.isFinite(now) && now >= this.#lastTime;
  }

  #end(status: 'complete' | 'partial' | 'stopped', elapsedMs: number): void {
    this.#transition = undefined;
    this.view = { ...this.view, status };
    this.#note(status, elapsedMs);
  }

  #note(outcome: RehearsalEvent['outcome'], elapsedMs = 0): void {
    // Counts on from the last entry and not from the length, so numbers keep rising once old
    // entries drop out: after 51 events the log holds 2 to 51.
    const sequence = (this.log.at(-1)?.sequence ?? 0) + 1;
    this.log = [...this.log, { sequence, cueId: this.view.cueId, outcome, elapsedMs }].slice(-MOST_EVENTS);
  }
}
