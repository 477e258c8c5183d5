import { messageOf } from '../../../../shared/refusal.ts';
import type { CompanionClient } from './companion-client.ts';
import { CompanionHttpError, CompanionTransportError } from './companion-errors.ts';

const ATTEMPTS = 3;
const PAUSE_MS = 650;

/** A busy computer answers late; to arm twice does no harm. */
const willPass = (problem: unknown): boolean =>
  problem instanceof CompanionTransportError ||
  (problem instanceof CompanionHttpError &&
    (problem.status === 400 || problem.status === 409) &&
    (problem.code === 'frames-awaited' || problem.code === 'change-pending'));

/** Turns output on as soon as it is wanted and everything is ready. Arming and disarming never overtake each other. */
export class CompanionArmController {
  readonly #client: Pick<CompanionClient, 'request'>;
  readonly #fail: (why: string) => void;
  #wanted = true;
  #stopped = false;
  /** Why it waits for the operator: until Output Off and On. */
  #refusal: string | undefined;
  /** Armed, and no status has said so yet. */
  #awaitingStatus = false;
  #attempts = 0;
  #nextAttempt = 0;
  #pending = 0;
  #tail = Promise.resolve();

  constructor(client: Pick<CompanionClient, 'request'>, fail: (why: string) => void) {
    this.#client = client;
    this.#fail = fail;
  }

  get refusal(): string | undefined {
    return this.#refusal;
  }

  get busy(): boolean {
    return this.#pending > 0;
  }

  setWanted(wanted: boolean): void {
    if (wanted === this.#wanted) return;
    this.#wanted = wanted;
    this.#refusal = undefined;
    this.#awaitingStatus = false;
    this.#attempts = 0;
    if (!wanted) this.off();
  }

  tick(ready: boolean, armed: boolean, now = performance.now()): void {
    if (armed) this.#attempts = 0;
    if (armed || !ready) this.#awaitingStatus = false;
    else if (this.#isOn && !this.busy && !this.#awaitingStatus && !this.#refusal && now >= this.#nextAttempt) {
      this.#attempts++;
      this.#then(() => this.#arm(now));
    }
  }

  off(): void {
    this.#then(() => this.#disarm());
  }

  stop(): void {
    this.#stopped = true;
    this.#wanted = false;
    this.off();
  }

  settled(): Promise<void> {
    return this.#tail;
  }

  get #isOn(): boolean {
    return this.#wanted && !this.#stopped;
  }

  #then(step: () => Promise<void>): void {
    this.#pending++;
    this.#tail = this.#tail.then(step).finally(() => this.#pending--);
  }

  async #arm(now: number): Promise<void> {
    if (!this.#isOn) return;
    try {
      await this.#client.request('/arm', { confirm: true });
      this.#awaitingStatus = true;
    } catch (problem) {
      if (willPass(problem) && this.#attempts < ATTEMPTS) {
        this.#nextAttempt = now + PAUSE_MS;
        return;
      }
      this.#refusal = messageOf(problem);
      await this.#disarm();
      this.#fail(`Output could not turn on: ${this.#refusal}. Use Output Off, then Output On after correcting it.`);
    }
  }

  /** A companion that can't be reached goes dark by itself. */
  async #disarm(): Promise<void> {
    await this.#client.request('/disarm', {}).catch(() => {});
    // No status will show the output that this has ended.
    this.#awaitingStatus = false;
  }
}
