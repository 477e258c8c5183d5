import { isOneOf } from '../check.ts';
import { asRecord } from '../record.ts';
import type { Universes } from './dmx.ts';
import type { LightingEngineSnapshot } from './protocol.ts';
import type { LightingShow } from './show.ts';
import { ShowPlayer } from './show-player.ts';

export const TICK_MS = 25;
const REPORT_MS = 100;
const LONGEST_QUEUE = 128;

export type EngineSurroundings = {
  /** Milliseconds of a clock that never jumps. */
  readonly now: () => number;
  readonly refused: (error: string) => void;
  /** Ten times a second. Whoever leaves it out asks for a `snapshot` when one is wanted. */
  readonly report?: (snapshot: LightingEngineSnapshot) => void;
  /** At every tick. */
  readonly output?: (universes: Universes) => void;
};

/**
 * Plays a show, in the simulation's worker and in the companion alike. It has no timer of its own:
 *
 *     const run = () => setTimeout(run, engine.engineTick());
 */
export class LightingEngine {
  private readonly around: EngineSurroundings;
  private readonly player = new ShowPlayer();
  private readonly id = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`;
  private readonly startedAt: number;
  private readonly queue: unknown[] = [];
  private dueAt: number;
  private tickedAt: number;
  private reportedAt = Number.NEGATIVE_INFINITY;
  private readonly telemetry = { frames: 0, missed: 0, maximumLateMs: 0, intervalMs: 0 };

  constructor(around: EngineSurroundings) {
    this.around = around;
    this.startedAt = this.tickedAt = around.now();
    this.dueAt = this.startedAt + TICK_MS;
  }

  get show(): LightingShow | undefined {
    return this.player.show;
  }

  /** Whether another show, or an edit of this one, still waits for its tick. */
  get isShowChanging(): boolean {
    return this.queue.map((command) => asRecord(command).type).some(isOneOf(['show', 'edit', 'global-snapshot']));
  }

  /** Takes anything: a command is checked when its tick comes. All commands of one tick see the same time. */
  post(command: unknown): void {
    if (this.queue.length < LONGEST_QUEUE) this.queue.push(command);
    else this.around.refused('Lighting command queue full');
  }

  /** Gives the milliseconds until it wants to be called again. Ticks keep to one grid; a missed one isn't made up. */
  engineTick(): number {
    const now = this.around.now();
    if (now >= this.dueAt) this.tick(now);
    return Math.max(1, Math.ceil(this.dueAt - this.around.now()));
  }

  /** As of the last tick; nothing without a show. */
  snapshot(): LightingEngineSnapshot | undefined {
    const report = this.player.reportAt(this.tickedAt);
    if (!report) return undefined;
    const { playback, timeline, stage } = report;
    const timelineClock = timeline && {
      generation: `${this.id}:${this.player.generation}`,
      sequence: this.telemetry.frames,
      sentAt: Date.now() - Math.round(this.around.now() - this.tickedAt),
      ...timeline,
    };
    const telemetry = { ...this.telemetry, uptimeMs: this.tickedAt - this.startedAt };
    return { playback, ...(timelineClock && { timelineClock }), ...stage, telemetry };
  }

  /** The frame on which output ends. */
  darkFrame(): Universes {
    return this.player.darkFrameAt(this.tickedAt) ?? new Map();
  }

  private tick(now: number): void {
    const { around, player, telemetry } = this;
    telemetry.missed += Math.floor((now - this.dueAt) / TICK_MS);
    telemetry.maximumLateMs = Math.max(telemetry.maximumLateMs, now - this.dueAt);
    telemetry.intervalMs = now - this.tickedAt;
    this.dueAt = this.startedAt + (Math.floor((now - this.startedAt) / TICK_MS) + 1) * TICK_MS;
    this.tickedAt = now;

    player.advanceEffects(telemetry.intervalMs);
    for (const command of this.queue.splice(0)) {
      try {
        player.applyLightingCommand(command, now);
      } catch (error) {
        around.refused((error instanceof Error && error.message) || 'Lighting command failed');
      }
    }

    const universes = player.frameAt(now);
    if (!universes) return;
    around.output?.(universes);
    telemetry.frames++;
    const snapshot = around.report && now - this.reportedAt >= REPORT_MS ? this.snapshot() : undefined;
    if (!snapshot) return;
    this.reportedAt = now;
    around.report?.(snapshot);
  }
}
