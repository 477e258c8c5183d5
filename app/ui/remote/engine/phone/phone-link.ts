import { type RemoteCommand, type RemoteScope, scopeOf } from '../../../../shared/remote-command.ts';
import {
  COMMAND_EXPIRED,
  COMMAND_LIFETIME_MS,
  COMMAND_UNKNOWN,
  type PhonePollReply,
  type PhoneResult,
  REMOTE_CONTROL_PATH,
} from '../../../../shared/remote-relay.ts';
import type { RemoteAreaView, RemoteStateSnapshot } from '../../../../shared/remote-state.ts';
import { repeat, wait } from '../../../../shared/waiting.ts';
import { askRelay, RelayRefusal } from '../../../shell/engine/ask-relay.ts';
import { randomUuid } from '../../../shell/engine/moment.ts';
import { Signal } from '../../../shell/signal.ts';
import type { Pairing } from '../../model/pairing.ts';

const REST_MS = 200;
const PATIENCE_MS = 4000;
/** One lost poll is no news. */
const SILENCE_MS = 2000;
/** Longer than the service takes to give up on an answer. */
const LONGEST_WAIT_MS = 75_000;

export function askAsPhone<Reply>(fetch: typeof globalThis.fetch, message: object, patience = PATIENCE_MS) {
  const signal = AbortSignal.timeout(patience);
  return askRelay<Reply>(fetch, { path: REMOTE_CONTROL_PATH, message, signal, failure: 'Remote request failed' });
}

/** `away`: the service answers, but no console polls it. `unreachable`: nothing answers. `ended`: for good. */
export type Standing = 'connecting' | 'waiting' | 'connected' | 'away' | 'unreachable' | 'ended';

export type Sight = {
  readonly standing: Standing;
  readonly scopes: readonly RemoteScope[];
  /** The last that the computer showed. */
  readonly state: RemoteStateSnapshot;
};

type UnderWay = {
  readonly ticket: string;
  readonly changesPreview: boolean;
  readonly sentAt: number;
  readonly answer: Promise<string>;
  readonly settle: (refusal: string) => void;
};

/** Whoever turns a page on Program and presses TAKE means the cue that the phone shows, not one that came since. */
const changesPreview = (command: RemoteCommand): boolean =>
  scopeOf(command) === 'queues' && !/^(queue\.(lines|blackout|clear)|background)\b/.test(command.type);

const queueOf = (ticket: string) => ticket.split('.')[0];

/** A paired phone's line to the computer. Presses live in memory only: none outlasts a reload. */
export class PhoneLink {
  readonly sight = new Signal<Sight>({ standing: 'connecting', scopes: [], state: {} });
  /** Why the last press did nothing, in the computer's words. */
  readonly refusal = new Signal('');
  readonly #fetch: typeof fetch;
  readonly #pairing: Pairing;
  readonly #polling = new AbortController();
  readonly #underWay = new Map<string, UnderWay>();
  #last: PhonePollReply | undefined;
  #heardAt = 0;
  #known = '';
  #turn = Promise.resolve();
  /** The last press that waits for others. */
  #following: Promise<boolean> | undefined;

  constructor(fetch: typeof globalThis.fetch, pairing: Pairing) {
    this.#fetch = fetch;
    this.#pairing = pairing;
    void repeat(
      REST_MS,
      () => !this.isClosed,
      () => this.#poll(),
    );
  }

  get isClosed(): boolean {
    return this.#polling.signal.aborted;
  }

  /** Whether the page shows how things stood before the last press. */
  get isWaiting(): boolean {
    return this.#underWay.size > 0;
  }

  ask<Reply>(action: string, fields: object, patience?: number): Promise<Reply> {
    return askAsPhone(this.#fetch, { action, ...this.#pairing, ...fields }, patience);
  }

  resultOf(id: string): PhoneResult | undefined {
    return this.#last?.results.find((result) => result.id === id);
  }

  /**
   * For a press that names what is in Preview. Whoever chooses a cue and presses TAKE means that cue, also before the
   * page shows it: the command is made when the presses before it that change Preview are answered. It is dropped with
   * one that was refused.
   */
  async follow(command: (view: RemoteAreaView) => RemoteCommand): Promise<void> {
    const pressedAt = Date.now();
    const ofPreview = [...this.#underWay.values()].filter(({ changesPreview }) => changesPreview);
    const before = ofPreview.map(async ({ answer }) => (await answer) === '');
    const following = Promise.all([this.#following, ...before]).then(async (done) => {
      if (done.includes(false)) return false;
      if (Date.now() - pressedAt > COMMAND_LIFETIME_MS) return this.#refuse(COMMAND_EXPIRED);
      const { queues } = this.sight.get().state;
      return queues !== undefined && this.send(command(queues));
    });
    this.#following = following;
    await following;
    if (this.#following === following) this.#following = undefined;
  }

  /** Ends when the computer has answered, and `sight` shows what came of it: whether it did as asked. Never fails. */
  async send(command: RemoteCommand): Promise<boolean> {
    const ticket = this.#last?.ticket;
    if (!ticket || this.sight.get().standing !== 'connected') {
      return this.#refuse('Nothing was sent: the computer is not connected.');
    }
    this.refusal.set('');
    const id = randomUuid();
    const endsAt = this.#heardAt + COMMAND_LIFETIME_MS;
    let settle = (_: string) => {};
    const answer = new Promise<string>((resolve) => {
      settle = resolve;
    });
    this.#underWay.set(id, { ticket, changesPreview: changesPreview(command), sentAt: Date.now(), answer, settle });
    // In their order, or a fader might end on a value that it only passed.
    this.#turn = this.#turn.then(() => this.#deliver({ id, ticket, command }, endsAt));
    const refusal = await answer;
    this.#underWay.delete(id);
    return refusal === '' || this.#refuse(refusal);
  }

  #refuse(why: string): false {
    this.refusal.set(why);
    return false;
  }

  /** After a sleep, what stands on the screen is old until the next answer. */
  wake(): void {
    if (!this.isClosed && Date.now() - this.#heardAt > SILENCE_MS) this.sight.change({ standing: 'connecting' });
  }

  close(): void {
    this.#polling.abort();
  }

  /** Again and again under the same id, but only for as long as the press is the one that was meant. */
  async #deliver(message: { id: string; ticket: string; command: RemoteCommand }, endsAt: number): Promise<void> {
    let refusal = COMMAND_EXPIRED;
    while (Date.now() < endsAt && !this.isClosed) {
      try {
        return void (await this.ask('command', message));
      } catch (problem) {
        refusal = problem instanceof RelayRefusal ? problem.message : COMMAND_UNKNOWN;
        if (problem instanceof RelayRefusal) break;
        await wait(REST_MS);
      }
    }
    this.#underWay.get(message.id)?.settle(refusal);
  }

  async #poll(): Promise<void> {
    try {
      this.#hear(await this.ask('phone-poll', { known: this.#known }));
    } catch (problem) {
      if (problem instanceof RelayRefusal && problem.ended) {
        this.close();
        this.refusal.set(problem.message);
        this.sight.change({ standing: 'ended' });
      } else if (Date.now() - this.#heardAt > SILENCE_MS) {
        this.sight.change({ standing: 'unreachable' });
      }
    }
  }

  #hear(reply: PhonePollReply): void {
    const { scopes, connected, state, stateTag } = reply;
    this.#last = reply;
    this.#heardAt = Date.now();
    // While the computer is away, the page stays as it was, with whatever is being typed there.
    if (connected) this.#known = stateTag;
    const standing = scopes.length === 0 ? 'waiting' : connected ? 'connected' : 'away';
    this.sight.change({ standing, scopes, ...(connected && state && { state }) });
    for (const [id, { ticket, sentAt, settle }] of this.#underWay) {
      const result = this.resultOf(id);
      const isForgotten = queueOf(ticket) !== queueOf(reply.ticket) || this.#heardAt - sentAt > LONGEST_WAIT_MS;
      if (result) settle(result.ok ? '' : result.message);
      else if (isForgotten) settle(COMMAND_UNKNOWN);
    }
  }
}
