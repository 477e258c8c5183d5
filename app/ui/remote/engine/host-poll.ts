/*
 * Carries out one exchange with the service per `round`: it sends the state, takes the commands
 * that come back, runs them one after another and acknowledges each with its outcome. Poll and
 * acknowledgements share `#told`, the JSON text of the last state delivered, so an unchanged state
 * is left out. The ids of commands already taken outlast a round, so repeats are caught only while
 * the same instance is kept.
 */
import { refuseUnless } from '../../../shared/refusal.ts';
import { validateRemoteCommand } from '../../../shared/remote-command.ts';
import {
  COMMAND_EXPIRED,
  type PendingRemoteCommand,
  type RemoteControlReply,
  type RemoteCredentials,
  type RemoteDevice,
} from '../../../shared/remote-relay.ts';
import type { RemoteStateSnapshot } from '../../../shared/remote-state.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { scopesOf } from '../model/pairing.ts';
import type { RemoteAreaRegistry } from './registry.ts';
import { remoteControlRequest } from './remote-control-request.ts';

const MOST_SEEN = 1024;
const REVOKED = 'Permission was revoked';

type Parts = {
  readonly fetch: typeof fetch;
  readonly registry: RemoteAreaRegistry;
  readonly credentials: RemoteCredentials;
  /** Ends it between two commands. */
  readonly signal: AbortSignal;
  readonly isRevoked: (device: string) => boolean;
  readonly heard: (reply: RemoteControlReply<'host-poll'>) => void;
  readonly say: (sentence: string) => void;
};

/** Shows the service what the computer shows, and runs what phones have sent. It trusts the service with neither rights nor time. */
export class HostPoll {
  readonly #parts: Parts;
  readonly #seen = new Set<string>();
  /** The state that the service is known to have. */
  #told = '';

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  /** Fails when the poll itself does. */
  async round(): Promise<void> {
    const { fetch, credentials, signal, heard } = this.#parts;
    // Taken before the request, so the reply's time on its way counts against `remainingMs`. With
    // 3000 left and 3200 gone since here, a command is refused: the error is towards expiring
    // early.
    const askedAt = Date.now();
    const reply = await this.#withState((state) =>
      remoteControlRequest(fetch, { action: 'host-poll', ...credentials, state }),
    );
    if (signal.aborted) return;
    // Emptied so that the next request, an acknowledgement below or else the next poll, carries
    // the state in full.
    if (reply.needsState) this.#told = '';
    heard(reply);
    for (const pending of reply.commands) {
      // The id is noted before the command runs, so one that is delivered again is neither run nor
      // acknowledged twice, even if its first run failed.
      if (signal.aborted || !this.#isNew(pending.id)) continue;
      const answer = await this.#run(pending, reply.devices, askedAt).then(
        () => ({ ok: true, message: 'Applied on computer' }),
        (problem) => ({ ok: false, message: sentenceOf(problem, 'Action failed') }),
      );
      // The snapshot is taken anew after the command, so the acknowledgement also carries what the
      // command changed.
      await this.#withState((state) =>
        remoteControlRequest(fetch, { action: 'ack', ...credentials, id: pending.id, ...answer, state }),
      ).catch(() =>
        this.#parts.say(
          'An action may have applied, but its acknowledgement could not be sent. Check the computer before retrying.',
        ),
      );
    }
  }

  /** Gives the request the state if that has changed. After a failure nobody knows what arrived. */
  async #withState<Reply>(request: (state: RemoteStateSnapshot | undefined) => Promise<Reply>): Promise<Reply> {
    const state = this.#parts.registry.remoteStateSnapshot();
    const [text, before] = [JSON.stringify(state), this.#told];
    // Stays empty if the request throws, and then the next call sends everything.
    this.#told = '';
    const reply = await request(text === before ? undefined : state);
    this.#told = text;
    return reply;
  }

  #isNew(id: string): boolean {
    if (this.#seen.has(id)) return false;
    // A set iterates in order of insertion, so the first id is the oldest. The 1025th pushes it
    // out, and from then on that id would count as new.
    const [oldest = ''] = this.#seen.add(id);
    if (this.#seen.size > MOST_SEEN) this.#seen.delete(oldest);
    return true;
  }

  async #run(pending: PendingRemoteCommand, devices: readonly RemoteDevice[], askedAt: number): Promise<void> {
    const { registry, isRevoked } = this.#parts;
    const command: unknown = JSON.parse(pending.command);
    // Revocation is asked for at the moment of running, because `devices` is as old as the reply
    // and earlier commands in the round may have taken a while.
    const sender = devices.find(({ id, approved }) => id === pending.device_id && approved && !isRevoked(id));
    refuseUnless(sender !== undefined && scopesOf(sender).includes(validateRemoteCommand(command)), REVOKED);
    refuseUnless(Date.now() - askedAt <= pending.remainingMs, COMMAND_EXPIRED);
    await registry.executeRemoteCommand(command);
  }
}
