import { keep } from '../../../shared/keep.ts';
import { showHasDiscreteSlots } from '../../../shared/lighting/fixtures.ts';
import type {
  LightingEngineCommand,
  LightingEngineReport,
  LightingEngineSnapshot,
  LightingPlaybackState,
  LightingSnapshotData,
} from '../../../shared/lighting/protocol.ts';
import { messageOf } from '../../../shared/refusal.ts';
import { Signal } from '../../shell/signal.ts';
import type { Status } from '../../shell/status.ts';
import type { DeskState } from '../model/desk-state.ts';
import { manualPreviewOnly } from '../model/programmer.ts';
import { playbackAfter } from '../model/running-playback.ts';
import type { CompanionClient } from './companion/companion-client.ts';
import type { CompanionLink } from './companion-link.ts';
import { ReportedMasters } from './reported-masters.ts';

export type EngineKind = 'off' | 'simulation' | 'companion';

/** What the host needs of the console. */
type HostingConsole = {
  readonly state: Pick<Signal<DeskState>, 'get'>;
  readonly link: CompanionLink;
  readonly status: Status;
  stopEngine(): void;
  setWorkspace(change: Partial<DeskState['workspace']>): void;
};

type Running = {
  /** Absent: the simulation. */
  readonly client?: CompanionClient;
  post(command: LightingEngineCommand): void;
  stop(): void;
};

/** Runs the show where it can run: in the companion, or else in a worker that drives no light. */
export class EngineHost {
  readonly kind = new Signal<EngineKind>('off');
  /** The last report. What is the same as in the one before it is the same object, so only what changed is drawn. */
  readonly snapshot = new Signal<LightingEngineSnapshot | undefined>(undefined);
  readonly #desk: HostingConsole;
  readonly #masters = new ReportedMasters();
  #running: Running | undefined;
  #heardAt = 0;

  constructor(desk: HostingConsole) {
    this.#desk = desk;
  }

  /** The paired companion, if it can play this show. */
  get companionEngine(): CompanionClient | undefined {
    const { link, state } = this.#desk;
    const { show } = state.get();
    const { client } = link.state.get();
    return client && !showHasDiscreteSlots(show) && !manualPreviewOnly(show, link.status.get()) ? client : undefined;
  }

  /** What the engine plays at this moment, as far as its last report tells. */
  get playback(): LightingPlaybackState | undefined {
    const reported = this.snapshot.get()?.playback;
    return reported && playbackAfter(this.#desk.state.get().show, reported, performance.now() - this.#heardAt);
  }

  /** Starts, stops or changes the engine as the console stands now. `data`: what it is to play from here on. */
  follow(data?: LightingSnapshotData): void {
    const { engineEnabled } = this.#desk.state.get();
    const client = engineEnabled ? this.companionEngine : undefined;
    if (engineEnabled && this.#running && this.#running.client === client) {
      if (data) this.send({ type: 'global-snapshot', data });
      return;
    }
    this.close();
    if (engineEnabled) this.#startLightingEngine(client, data);
  }

  /** Nothing happens while no engine runs. */
  send(command: LightingEngineCommand): void {
    if (!this.#running) return;
    const now = performance.now();
    if (command.type === 'master' || command.type === 'blackout') this.#masters.sent(command.type, now);
    if (command.type === 'group-master') this.#masters.sent(`group:${command.group}`, now);
    if (command.type === 'show' || command.type === 'global-snapshot')
      this.#masters.sentAll(this.#desk.state.get().show, now);
    this.#running.post(command);
  }

  /** A report of the engine in use. */
  hear(report: LightingEngineSnapshot): void {
    const { show, workspace } = this.#desk.state.get();
    this.#heardAt = performance.now();
    this.snapshot.set(keep(this.snapshot.get(), report));
    this.#desk.setWorkspace(this.#masters.merge(show, workspace, report, this.#heardAt));
  }

  close(): void {
    this.#running?.stop();
    this.#running = undefined;
    this.snapshot.set(undefined);
    this.kind.set('off');
  }

  #startLightingEngine(client: CompanionClient | undefined, data: LightingSnapshotData | undefined): void {
    const { link, state } = this.#desk;
    try {
      this.#running = client
        ? { client, post: (command) => client.postMessage(command), stop: () => link.disarm() }
        : this.#startSimulation();
    } catch (problem) {
      this.#fail(messageOf(problem, 'Worker unavailable'));
      return;
    }
    this.kind.set(client ? 'companion' : 'simulation');
    this.#desk.status.say(
      client
        ? 'Local companion engine active / physical venue output unavailable'
        : 'Simulation running / no physical DMX output',
    );

    for (const command of data ? [{ type: 'global-snapshot', data } as const] : openingCommands(state.get()))
      this.send(command);
  }

  #startSimulation(): Running {
    this.#desk.link.disarm();
    const worker = new Worker(new URL('./simulation-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<LightingEngineReport>) =>
      'playback' in data ? this.hear(data) : this.#desk.status.fail(data.error);
    worker.onerror = () => this.#fail('Lighting simulation engine failed; physical output remains disabled');
    return {
      post: (command) => worker.postMessage(command),
      stop() {
        worker.onmessage = worker.onerror = null;
        worker.terminate();
      },
    };
  }

  #fail(text: string): void {
    this.#desk.stopEngine();
    this.#desk.status.fail(text);
  }
}

/** Sent one by one, more would overflow the companion's queue. */
const MOST_SINGLE_GROUPS = 32;

function openingCommands({ show, workspace }: DeskState): readonly LightingEngineCommand[] {
  const groups = Object.entries(workspace.groupLevels);
  if (groups.length > MOST_SINGLE_GROUPS) return [{ type: 'global-snapshot', data: { show, workspace } }];
  return [
    { type: 'show', show },
    { type: 'master', value: workspace.master },
    { type: 'blackout', value: workspace.blackout },
    { type: 'programmer', look: workspace.programmer },
    ...groups.map(([group, value]) => ({ type: 'group-master', group, value }) as const),
  ];
}
