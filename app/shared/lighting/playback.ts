import { clamp } from '../clamp.ts';
import { refuseUnless } from '../refusal.ts';
import type { LightingCueList } from './collections.ts';
import { cueDurationMs, cueLabel, timelinePositionMs } from './cue-timeline.ts';
import { easeFade, type FadeCurve, fadeProgress } from './fade.ts';
import { sceneLook, trackedCueLook } from './looks.ts';
import type { LightingPlaybackState } from './protocol.ts';
import type { Levels, Rig } from './rig.ts';
import type { LightingLook, LightingScene, LightingShow } from './show.ts';

const NEVER = Number.POSITIVE_INFINITY;

/** Twice round the longest list. Whatever a stall left beyond that is caught up at the next tick. */
const MOST_FOLLOWS = 2 * 512 + 1;

/** The length of a list that runs by itself from end to end; nothing for one that waits for GO somewhere. */
function cycleMs({ cues }: LightingCueList): number | undefined {
  const selfRunning = cues.length > 0 && cues.every(({ followMs }) => followMs !== null);
  return selfRunning ? cues.reduce((sum, cue) => sum + cueDurationMs(cue), 0) : undefined;
}

/** The one running fade, and the cue list that it belongs to. Reads no clock: every step is told the time. */
export class Playback {
  show: LightingShow;
  /** Loops done since the last command. */
  completedCycles = 0;
  private readonly rig: Rig;
  private from: Levels;
  private to: Levels;
  private target: LightingLook = {};
  private fadeStart = 0;
  private fadeMs = 0;
  private fadeCurve: FadeCurve = 'linear';
  private followDue = NEVER;
  private pausedAt: number | undefined;
  private activeScene = '';
  private list: LightingCueList | undefined;
  private cueIndex = -1;

  constructor(show: LightingShow, rig: Rig) {
    this.show = show;
    this.rig = rig;
    this.from = this.to = rig.levelsOf({});
  }

  get listId(): string {
    return this.list?.id ?? '';
  }

  get paused(): boolean {
    return this.pausedAt !== undefined;
  }

  currentFadeLook(time: number): Levels {
    const progress = fadeProgress((this.pausedAt ?? time) - this.fadeStart, this.fadeMs);
    return this.rig.crossfade(this.from, this.to, easeFade(this.fadeCurve, progress));
  }

  recall({ id, name, fadeMs, fadeCurve }: LightingScene, now: number): void {
    this.fadeTo(sceneLook(this.show, id), name, now, { fadeMs, fadeCurve });
  }

  release(now: number): void {
    this.fadeTo({}, '', now, { fadeMs: 1000 });
  }

  step(list: LightingCueList, operation: unknown, index: unknown, now: number): void {
    const position = list.id === this.listId ? this.cueIndex : -1;
    const wanted = new Map([
      ['go', position + 1],
      ['back', Math.max(0, position - 1)],
      ['jump', index],
    ]).get(String(operation));
    this.startCueAt(list, typeof wanted === 'number' ? wanted : -1, now);
  }

  togglePause(now: number): void {
    if (this.pausedAt === undefined) {
      this.pausedAt = now;
      return;
    }
    this.fadeStart += now - this.pausedAt;
    this.followDue += now - this.pausedAt;
    this.pausedAt = undefined;
  }

  /** Each cue starts at the time when it was due, not at the tick that found it so: a list never drifts. */
  advanceFollowCues(now: number): void {
    const { list } = this;
    if (!list || this.paused || now < this.followDue) return;
    const cycle = list.loop ? cycleMs(list) : undefined;
    const skipped = cycle ? Math.floor((now - this.followDue) / cycle) - 1 : 0;
    if (cycle && skipped > 0) {
      this.fadeStart += skipped * cycle;
      this.followDue += skipped * cycle;
      this.completedCycles += skipped;
    }
    for (let follows = 0; follows < MOST_FOLLOWS && now >= this.followDue; follows++) {
      if (this.cueIndex + 1 < list.cues.length) this.startCueAt(list, this.cueIndex + 1, this.followDue);
      else if (list.loop) {
        this.completedCycles++;
        this.startCueAt(list, 0, this.followDue);
      } else this.followDue = NEVER;
    }
  }

  restore(state: LightingPlaybackState, now: number): void {
    const { delayRemaining: delayMs, fadeRemaining: fadeMs, fadeCurve } = state;
    this.fadeTo(state.target, state.activeScene, now, { delayMs, fadeMs, fadeCurve });
    this.from = this.rig.levelsOf(state.baseLook);
    this.followDue = now + (state.followRemaining ?? NEVER);
    this.pausedAt = state.paused ? now : undefined;
    this.list = this.show.cueLists.find(({ id }) => id === state.listId);
    this.cueIndex = state.cueIndex;
  }

  stateAt(now: number): Omit<LightingPlaybackState, 'effectPhases' | 'speed' | 'tempo'> {
    const time = this.pausedAt ?? now;
    return {
      baseLook: this.rig.lookOf(this.currentFadeLook(now)),
      target: this.target,
      delayRemaining: Math.max(0, this.fadeStart - time),
      fadeRemaining: clamp(this.fadeStart + this.fadeMs - time, 0, this.fadeMs),
      fadeCurve: this.fadeCurve,
      followRemaining: this.followRemaining(now),
      paused: this.paused,
      activeScene: this.activeScene,
      listId: this.listId,
      cueIndex: this.cueIndex,
    };
  }

  /** Only of a list that runs by itself. */
  timelineAt(now: number) {
    const { list, cueIndex, paused } = this;
    const durationMs = list && cycleMs(list);
    if (!list || !durationMs) return undefined;
    const position = timelinePositionMs(list, { cueIndex, followRemaining: this.followRemaining(now) });
    const elapsedMs = this.completedCycles * durationMs + position;
    return { elapsedMs, durationMs, listId: list.id, loop: list.loop ?? false, paused };
  }

  private followRemaining(now: number): number | null {
    return this.followDue === NEVER ? null : Math.max(0, this.followDue - (this.pausedAt ?? now));
  }

  private startCueAt(list: LightingCueList, index: number, time: number): void {
    const cue = list.cues[index];
    refuseUnless(cue !== undefined, 'No next cue; select a cue to restart');
    this.fadeTo(trackedCueLook(this.show, list, index), cueLabel(list, cue), time, cue);
    this.list = list;
    this.cueIndex = index;
    this.followDue = this.fadeStart + cue.fadeMs + (cue.followMs ?? NEVER);
  }

  /** From wherever the running fade stands. Leaves the list, and ends a pause. */
  private fadeTo(
    target: LightingLook,
    label: string,
    time: number,
    timing: { readonly delayMs?: number; readonly fadeMs: number; readonly fadeCurve?: FadeCurve },
  ): void {
    this.from = this.currentFadeLook(time);
    this.to = this.rig.levelsOf(target);
    this.target = target;
    this.fadeStart = time + (timing.delayMs ?? 0);
    this.fadeMs = timing.fadeMs;
    this.fadeCurve = timing.fadeCurve ?? 'linear';
    this.activeScene = label;
    this.followDue = NEVER;
    this.pausedAt = undefined;
    this.list = undefined;
    this.cueIndex = -1;
  }
}
