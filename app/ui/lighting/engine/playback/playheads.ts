import type { LightingCueList } from '../../../../shared/lighting/collections.ts';
import {
  interpolateTimelineClock,
  isTimelineClockValid,
  layoutCueTimeline,
  runsByItself,
  timelinePositionMs,
} from '../../../../shared/lighting/cue-timeline.ts';
import type { LightingEngineSnapshot, TimelineClock } from '../../../../shared/lighting/protocol.ts';
import type { Engine, EngineMaker } from '../../../shell/engines.ts';
import { Signal } from '../../../shell/signal.ts';
import { type LightingConsole, lightingConsole } from '../lighting-console.ts';

type Report = Pick<LightingEngineSnapshot, 'playback' | 'timelineClock'>;

/** What the playheads need of the console. */
type PlayedConsole = Pick<LightingConsole, 'show' | 'isAheadOfReport' | 'seekTimeline' | 'sendPlayback'> & {
  readonly engine: { readonly snapshot: Pick<Signal<Report | undefined>, 'get' | 'subscribe'> };
};

/** How long a seek or a stop may take to show in the reports. */
const GUARD_MS = 5000;

export const timelineLengthMs = (list: LightingCueList): number => layoutCueTimeline(list).at(-1)?.end ?? 0;

const engineOf = ({ generation }: TimelineClock) => generation.split(':')[0];

/**
 * Where each timeline is shown, in milliseconds. The companion reports only every 400 ms, so the playing one moves on
 * by the last clock that was heard. Times are those of the wall clock, as the engine's are.
 */
export class Playheads implements Engine {
  /** The list whose slider is held: no report moves it. */
  dragged: string | undefined;
  readonly #desk: PlayedConsole;
  readonly #now: () => number;
  readonly close: () => void;
  readonly #positions = new Map<string, Signal<number>>();
  #clock: TimelineClock | undefined;
  /** After a seek or a stop: reports of this generation were sent before it. */
  #guard: { readonly generation: string | undefined; readonly until: number } | undefined;

  constructor(desk: PlayedConsole, now: () => number = Date.now) {
    this.#desk = desk;
    this.#now = now;
    this.close = desk.engine.snapshot.subscribe(() => this.follow());
  }

  of(listId: string): Signal<number> {
    const position = this.#positions.get(listId) ?? new Signal(0);
    this.#positions.set(listId, position);
    return position;
  }

  /** A timeline that wasn't playing becomes the live look, paused. A list that waits for GO has no time to stand at. */
  seek(list: LightingCueList, positionMs: number): void {
    const playback = this.#desk.engine.snapshot.get()?.playback;
    if (!runsByItself(list)) {
      // Whoever lets go of a playhead without having moved it wants no other cue.
      const isThere = playback?.listId === list.id && positionMs === timelinePositionMs(list, playback);
      if (!isThere) this.#desk.seekTimeline(list.id, positionMs, false);
    } else this.#goTo(list, positionMs, playback?.listId !== list.id || playback.paused);
  }

  /** A timeline that runs already runs on. Of a list that waits, it brings the next cue, as GO does. */
  play(list: LightingCueList): void {
    const playback = this.#desk.engine.snapshot.get()?.playback;
    const position = this.of(list.id).get();
    const isRunning = !this.#desk.isAheadOfReport && playback?.listId === list.id && playback.followRemaining !== null;
    if (isRunning && playback.paused) this.#desk.sendPlayback({ type: 'pause', value: false });
    else if (!runsByItself(list)) this.#desk.sendPlayback({ type: 'cue', listId: list.id, operation: 'go' });
    else if (!isRunning) this.playFrom(list, list.loop || position >= timelineLengthMs(list) ? 0 : position);
  }

  playFrom(list: LightingCueList, positionMs: number): void {
    this.#goTo(list, positionMs, false);
  }

  stop(list: LightingCueList): void {
    if (this.#desk.engine.snapshot.get()?.playback.listId === list.id) {
      this.#setGuard();
      this.#clock = undefined;
    }
    // The other lists keep their places.
    this.#desk.sendPlayback({ type: 'release', listId: list.id });
    this.of(list.id).set(0);
  }

  /** At every report. */
  private follow(): void {
    const { playback, timelineClock: clock } = this.#desk.engine.snapshot.get() ?? {};
    if (!playback?.listId) {
      this.#clock = this.#guard = undefined;
      return;
    }
    const list = this.#desk.show.cueLists.find(({ id }) => id === playback.listId);
    const generation = clock?.generation;
    if (!list || (this.#guard && this.#guard.generation === generation && this.#now() < this.#guard.until)) return;
    this.#guard = undefined;

    const accepted = this.#clock;
    if (isTimelineClockValid(clock, list, timelineLengthMs(list))) {
      if (!accepted || engineOf(accepted) !== engineOf(clock) || accepted.sequence < clock.sequence)
        this.#clock = clock;
      this.animate();
    } else if (!accepted || accepted.generation !== generation) {
      // With the same generation it only tells of the list as it was before an edit.
      this.#clock = undefined;
      this.#show(list.id, timelinePositionMs(list, playback));
    }
  }

  /** At every display frame. */
  animate(): void {
    if (this.#clock && !this.#guard) this.#show(this.#clock.listId, interpolateTimelineClock(this.#clock, this.#now()));
  }

  #show(listId: string, positionMs: number): void {
    if (listId !== this.dragged) this.of(listId).set(positionMs);
  }

  #goTo(list: LightingCueList, positionMs: number, paused: boolean): void {
    if (list.cues.length === 0) return;
    this.of(list.id).set(positionMs);
    if (this.#desk.seekTimeline(list.id, positionMs, paused)) this.#setGuard();
  }

  #setGuard(): void {
    const generation = this.#clock?.generation ?? this.#guard?.generation;
    this.#guard = { generation, until: this.#now() + GUARD_MS };
  }
}

export const playheads: EngineMaker<Playheads> = (_, __, engines) => new Playheads(engines.get(lightingConsole));
