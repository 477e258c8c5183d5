import type { CompanionStatus } from '../../../../shared/lighting/companion-status.ts';
import type { LightingEngineCommand } from '../../../../shared/lighting/protocol.ts';
import { until, wait } from '../../../../shared/waiting.ts';
import type { CompanionPairing } from '../../model/pairing.ts';
import { CompanionHttpError, CompanionTransportError, describeCompanionError } from './companion-errors.ts';
import {
  askCompanion,
  type Caller,
  pollCompanionStatus,
  RETRY_MS,
  readCompanionStatus,
  type StatusNews,
} from './requests.ts';

const LONGEST_QUEUE = 64;
const GAP_MS = 25;
/** Whoever asks for the present stage waits no longer for it. */
const CATCH_UP_MS = 1000;
const DISCONNECTED = 'Companion disconnected';

/** Of a fader only the newest value counts. */
const isContinuous = ({ type }: LightingEngineCommand): boolean =>
  ['programmer', 'master', 'speed', 'tempo', 'group-master'].includes(type);

const controlOf = (command: LightingEngineCommand): string =>
  command.type === 'group-master' ? `${command.type}:${command.group}` : command.type;

/** A command whose answer was lost may have arrived: only what does no harm twice is sent again. GO never is. */
function retriesFor(command: LightingEngineCommand, problem: unknown): number {
  if (problem instanceof CompanionHttpError) {
    return problem.status === 429 || (problem.status === 409 && problem.code === 'change-pending') ? 4 : 0;
  }
  const isHarmlessTwice = isContinuous(command) || command.type === 'edit' || command.type === 'global-snapshot';
  return problem instanceof CompanionTransportError && isHarmlessTwice ? 2 : 0;
}

/**
 * The page's one connection to a companion. It fails closed: without a status, or with a command that can't be
 * delivered, it ends, and the console no longer takes the lights for its own.
 */
export class CompanionClient {
  readonly #caller: Caller;
  readonly #changed: (status: CompanionStatus) => void;
  readonly #failed: (message: string) => void;
  readonly #queue: LightingEngineCommand[] = [];
  #statusWorker: Worker | undefined;
  #busy = false;
  #closed = false;
  #isOlder = false;
  #knowsPresses = true;

  constructor(pairing: CompanionPairing, changed: (status: CompanionStatus) => void, failed: (text: string) => void) {
    this.#caller = { pairing, clientId: crypto.randomUUID() };
    this.#changed = changed;
    this.#failed = failed;
  }

  /** It knows neither edits nor seeks. */
  get isOlder(): boolean {
    return this.#isOlder;
  }

  /** It works out itself what a press means. */
  get knowsPresses(): boolean {
    return this.#knowsPresses;
  }

  get commandsPending(): boolean {
    return this.#busy || this.#queue.length > 0;
  }

  /** Its failure is the caller's: nothing is tried again, and the client stays open. */
  async request(path: string, body?: unknown): Promise<unknown> {
    if (this.#closed) throw new Error(DISCONNECTED);
    return askCompanion(this.#caller, path, body);
  }

  readStatus(): Promise<CompanionStatus> {
    return readCompanionStatus(this.#caller);
  }

  /** Tells the owner of a status now, ahead of the next poll. */
  async refreshStatus(): Promise<void> {
    this.#hear({ status: await this.readStatus() });
  }

  /** Tells the owner of a status that knows every command so far. The engine takes them at its next tick. */
  async catchUp(): Promise<void> {
    const patience = { restMs: GAP_MS, forMs: CATCH_UP_MS };
    await until(patience, () => !this.commandsPending);
    const { snapshot: before } = await this.readStatus();
    const status = await until(patience, async () => {
      const now = await this.readStatus();
      return now.snapshot?.telemetry.frames !== before?.telemetry.frames && now;
    });
    if (status) this.#hear({ status });
  }

  async connect(): Promise<void> {
    await this.refreshStatus();
    if (this.#closed) return;
    try {
      const worker = new Worker(new URL('./companion-status-worker.ts', import.meta.url), { type: 'module' });
      this.#statusWorker = worker;
      worker.onmessage = ({ data }: MessageEvent<StatusNews>) => this.#statusWorker && this.#hear(data);
      worker.onerror = () => this.#statusWorker && this.#poll();
      worker.postMessage(this.#caller);
    } catch {
      this.#poll();
    }
  }

  /**
   * In order. A fader's newer value takes the place of its waiting one, but never overtakes a GO or a blackout. Of
   * edits that come in a row, as with the letters of a name, the last has them all.
   */
  postMessage(command: LightingEngineCommand): void {
    if (this.#closed) return void this.#failed(DISCONNECTED);
    const nearest = this.#queue.findLastIndex((one) => !isContinuous(one) || controlOf(one) === controlOf(command));
    const waiting = this.#queue[nearest];
    const last = this.#queue.at(-1);
    const isNextLetter = command.type === 'edit' && last?.type === 'edit' && command.isUndo === last.isUndo;
    if (waiting && isContinuous(waiting)) this.#queue[nearest] = command;
    else if (isNextLetter) this.#queue.splice(-1, 1, command);
    else if (this.#queue.length >= LONGEST_QUEUE) this.#lose('Companion command queue full');
    else {
      this.#queue.push(command);
      void this.#flush();
    }
  }

  /** `stayLit`: whoever comes next is expected in a moment, and finds the stage as it is. */
  disconnect(stayLit = false): void {
    if (this.#closed) return;
    this.request('/disconnect', stayLit ? { stayLit } : {}).catch(() => {});
    this.#closed = true;
    this.#queue.length = 0;
    this.#endWorker();
  }

  #poll(): void {
    this.#endWorker();
    void pollCompanionStatus(
      this.#caller,
      (news) => this.#hear(news),
      () => !this.#closed,
    );
  }

  #endWorker(): void {
    this.#statusWorker?.terminate();
    this.#statusWorker = undefined;
  }

  #hear(news: StatusNews): void {
    if ('error' in news) this.#lose(news.error);
    else if (!this.#closed) {
      this.#isOlder = !news.status.editSupport;
      this.#knowsPresses = news.status.pressSupport === true;
      this.#changed(news.status);
    }
  }

  #lose(message: string): void {
    if (this.#closed) return;
    this.#failed(message);
    this.disconnect(true);
  }

  async #flush(): Promise<void> {
    if (this.#busy) return;
    this.#busy = true;
    try {
      for (let command = this.#queue.shift(); command; command = this.#queue.shift()) {
        await this.#deliver(command);
        await wait(GAP_MS);
      }
    } catch (problem) {
      this.#lose(describeCompanionError(problem, 'Companion command failed'));
    } finally {
      this.#busy = false;
    }
  }

  async #deliver(command: LightingEngineCommand): Promise<unknown> {
    for (let failures = 0; ; failures++) {
      try {
        return await (command.type === 'show'
          ? this.request('/show', command.show)
          : this.request('/command', command));
      } catch (problem) {
        if (failures >= retriesFor(command, problem)) throw problem;
        await wait(RETRY_MS);
      }
    }
  }
}
