import { keep } from '../../../shared/keep.ts';
import type {
  LightingEngineCommand,
  LightingEngineReport,
  LightingEngineSnapshot,
} from '../../../shared/lighting/protocol.ts';
import { messageOf } from '../../../shared/refusal.ts';
import { Signal } from '../../shell/signal.ts';
import type { DeskState } from '../model/desk-state.ts';
import type { CompanionClient } from './companion/companion-client.ts';
import { forOlderCompanion, plainCommand } from './companion/older-companions.ts';
import { type LastPlayed, openingCommands } from './opening-commands.ts';
import { type Hand, ReportedHand } from './reported-hand.ts';

export type EngineKind = 'off' | 'simulation' | 'companion';

export type EngineNews =
  | { readonly type: 'engine-started'; readonly kind: Exclude<EngineKind, 'off'> }
  | { readonly type: 'companion-engine-stopped' }
  | { readonly type: 'engine-reported'; readonly hand: Hand }
  | { readonly type: 'command-refused'; readonly text: string }
  | { readonly type: 'engine-failed'; readonly text: string };

type Running = {
  /** Absent: the simulation. */
  readonly client?: CompanionClient;
  post(command: LightingEngineCommand): void;
  stop(): void;
};

/** The companion tells of itself every 400 ms. */
export const REPORT_LAG_MS = 500;

/** Runs the show where it is told to: in the companion, or in a worker that drives no light. It only tells what happens. */
export class EngineHost {
  readonly kind = new Signal<EngineKind>('off');
  readonly news = new Signal<EngineNews | undefined>(undefined);
  /** The last report. What is the same as in the one before it is the same object, so only what changed is drawn. */
  readonly snapshot = new Signal<LightingEngineSnapshot | undefined>(undefined);
  /** Outlasts the engine that played it: the next one goes on with it. */
  lastPlayed: LastPlayed | undefined;
  readonly #desk: () => DeskState;
  readonly #hand = new ReportedHand();
  #running: Running | undefined;
  #pressedAt = Number.NEGATIVE_INFINITY;

  constructor(desk: () => DeskState) {
    this.#desk = desk;
  }

  /** Something else may be on stage than the last report says. */
  get isAheadOfReport(): boolean {
    return performance.now() < this.#pressedAt + REPORT_LAG_MS;
  }

  /** In that companion or, without one, in the simulation. Nothing changes for an engine that runs there already. */
  run(client: CompanionClient | undefined): void {
    if (this.#running && this.#running.client === client) return;
    this.stop();
    try {
      this.#running = client ? this.#companionEngine(client) : this.#simulation();
    } catch (problem) {
      this.news.set({ type: 'engine-failed', text: messageOf(problem, 'Worker unavailable') });
      return;
    }
    const kind = client ? 'companion' : 'simulation';
    this.kind.set(kind);
    this.news.set({ type: 'engine-started', kind });
    for (const command of openingCommands(this.#desk(), this.lastPlayed)) this.send(command);
  }

  /** Nothing happens while no engine runs. */
  send(command: LightingEngineCommand): void {
    if (!this.#running) return;
    this.#hand.sent(command, this.#desk().show, performance.now());
    this.#running.post(command);
    if ('takesHeld' in command) this.#pressedAt = performance.now();
  }

  /** A report of the engine in use. */
  hear(report: LightingEngineSnapshot): void {
    const from = this.#running?.client ? 'companion' : 'simulation';
    this.lastPlayed = { playback: report.playback, heard: { at: Date.now(), from } };
    this.snapshot.set(keep(this.snapshot.get(), report));
    const { show, workspace } = this.#desk();
    this.news.set({
      type: 'engine-reported',
      hand: this.#hand.merge(show, workspace, report, performance.now()),
    });
  }

  stop(): void {
    const running = this.#running;
    this.#running = undefined;
    running?.stop();
    this.snapshot.set(undefined);
    this.kind.set('off');
  }

  #companionEngine(client: CompanionClient): Running {
    return {
      client,
      post: (asked) => {
        const { playback } = this.snapshot.get() ?? {};
        const desk = this.#desk();
        const command = client.knowsPresses ? asked : plainCommand(asked, desk.show, playback, this.isAheadOfReport);
        if (!command) return;
        const commands = client.isOlder ? forOlderCompanion(command, desk, playback) : [command];
        for (const one of commands) client.postMessage(one);
      },
      stop: () => this.news.set({ type: 'companion-engine-stopped' }),
    };
  }

  #simulation(): Running {
    const worker = new Worker(new URL('./simulation-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<LightingEngineReport>) =>
      'playback' in data ? this.hear(data) : this.news.set({ type: 'command-refused', text: data.error });
    worker.onerror = () =>
      this.news.set({
        type: 'engine-failed',
        text: 'Lighting simulation engine failed; physical output remains disabled',
      });
    return {
      post: (command) => worker.postMessage(command),
      stop() {
        worker.onmessage = worker.onerror = null;
        worker.terminate();
      },
    };
  }
}
