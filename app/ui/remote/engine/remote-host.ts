import { keep } from '../../../shared/keep.ts';
import type { NetworkReach } from '../../../shared/network-reach.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { RemoteScope } from '../../../shared/remote-command.ts';
import {
  INVITATION_MS,
  type RemoteControlReply,
  type RemoteCredentials,
  type RemoteDevice,
} from '../../../shared/remote-relay.ts';
import { repeat } from '../../../shared/waiting.ts';
import { RelayRefusal } from '../../shell/engine/ask-relay.ts';
import type { Engine, EngineMaker, Engines } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { type KeptSession, readSession } from '../model/pairing.ts';
import { HostPoll } from './host-poll.ts';
import { importPhoneUpload } from './import-phone-upload.ts';
import { phoneUploads } from './phone-uploads.ts';
import { remoteAreas } from './registry.ts';
import { remoteControlRequest } from './remote-control-request.ts';

const POLL_REST_MS = 500;
const UPLOAD_REST_MS = 1500;

type RemoteHostState = {
  readonly session: KeptSession | undefined;
  readonly devices: readonly RemoteDevice[];
  /** Known from the first poll on. */
  readonly reach: NetworkReach | undefined;
  readonly connected: boolean;
};

const apart = { devices: [], reach: undefined, connected: false };

const credentialsOf = ({ id, hostToken }: KeptSession): RemoteCredentials => ({ session: id, hostToken });

const FAILED = 'Remote request failed';

/** A service that doesn't answer is no fault of ours, and would fill the log twice a second. */
const wordsOf = (problem: unknown) => (problem instanceof Refusal ? problem.message : FAILED);

/** Shares control with phones, whether its dialog is open or not. */
export class RemoteHost implements Engine {
  readonly state: Signal<RemoteHostState>;
  readonly status: Status;
  readonly #key: string;
  readonly #services: Services;
  readonly #engines: Engines;
  #loops = new AbortController();
  #isClosed = false;
  /** What the last poll failed with: it stands in the status line only until one succeeds. */
  #trouble = '';

  constructor(owner: string, services: Services, engines: Engines) {
    this.#key = `corvellan-remote-host:${owner}`;
    this.#services = services;
    this.#engines = engines;
    const session = readSession(services.storage.get(this.#key));
    this.status = new Status(session ? 'Remote is on.' : 'Enable Remote, then scan the QR code on a phone.');
    this.state = new Signal<RemoteHostState>({ ...apart, session });
    if (session) this.#startLoops(session);
  }

  enable(): Promise<void> {
    return this.#act(async () => {
      const linkEndsAt = Date.now() + INVITATION_MS;
      const created = await remoteControlRequest(this.#services.fetch, { action: 'create' });
      const session = { ...created, linkEndsAt, revoked: [] };
      this.#keep(session);
      if (!this.#isClosed) this.#startLoops(session);
      return 'Scan to request control. Pairing links expire after 10 minutes. Approved phones reconnect automatically while Remote stays enabled.';
    });
  }

  invite(): Promise<void> {
    return this.#actInSession(async (credentials) => {
      const linkEndsAt = Date.now() + INVITATION_MS;
      const { joinToken } = await remoteControlRequest(this.#services.fetch, { action: 'invite', ...credentials });
      this.#amend(() => ({ joinToken, linkEndsAt }));
      return 'New pairing link ready; already approved phones remain connected.';
    });
  }

  approve({ id, name }: RemoteDevice, scopes: readonly RemoteScope[]): Promise<void> {
    return this.#actInSession(async (credentials) => {
      await remoteControlRequest(this.#services.fetch, { action: 'approve', ...credentials, device: id, scopes });
      this.#amend(({ revoked }) => ({ revoked: revoked.filter((other) => other !== id) }));
      return `${name} permissions updated`;
    });
  }

  /** Its commands are refused from this moment, whatever the service hears of it. */
  revoke({ id, name }: RemoteDevice): Promise<void> {
    return this.#actInSession(async (credentials) => {
      this.#amend(({ revoked }) => ({ revoked: [...revoked, id] }));
      await this.#sendAway(credentials, id);
      return `${name} disconnected`;
    });
  }

  disable(): Promise<void> {
    return this.#actInSession(async (credentials, say) => {
      this.#endSession();
      say('Remote control is off on this computer.');
      await remoteControlRequest(this.#services.fetch, { action: 'close', ...credentials });
      return 'Remote control is off.';
    });
  }

  /** The session stays: its phones are back when the account is. */
  close(): void {
    this.#isClosed = true;
    this.#loops.abort();
  }

  #startLoops(session: KeptSession): void {
    this.#loops = new AbortController();
    const { signal } = this.#loops;
    const isWanted = (): boolean => !signal.aborted;
    const credentials = credentialsOf(session);
    const poll = new HostPoll({
      fetch: this.#services.fetch,
      registry: this.#engines.get(remoteAreas),
      credentials,
      signal,
      isRevoked: (device) => this.state.get().session?.revoked.includes(device) ?? true,
      heard: (reply) => this.#hear(reply, credentials),
      say: (sentence) => this.status.say(sentence),
    });
    void repeat(POLL_REST_MS, isWanted, () =>
      poll.round().catch((problem) => void (signal.aborted || this.#pollFailed(problem))),
    );
    void repeat(UPLOAD_REST_MS, isWanted, () => this.#takeUpload(credentials, signal));
  }

  #hear({ devices, reach }: RemoteControlReply<'host-poll'>, credentials: RemoteCredentials): void {
    this.state.change({ devices, reach, connected: true });
    if (this.status.get().text === this.#trouble) this.status.say('Remote is on.');
    this.#amend(({ revoked }) => ({ revoked: revoked.filter((id) => devices.some((device) => device.id === id)) }));
    for (const id of this.state.get().session?.revoked ?? []) this.#sendAway(credentials, id).catch(() => {});
  }

  #pollFailed(problem: unknown): void {
    this.#trouble = wordsOf(problem);
    this.state.change({ connected: false });
    this.status.fail(this.#trouble);
    if (problem instanceof RelayRefusal && problem.ended) this.#endSession();
  }

  async #takeUpload(credentials: RemoteCredentials, signal: AbortSignal): Promise<void> {
    const { fetch } = this.#services;
    // When the service doesn't answer, the poll says so.
    const listed = remoteControlRequest(fetch, { action: 'media-list', ...credentials });
    const file = (await listed.catch(() => undefined))?.files[0];
    if (!file || signal.aborted) return;
    try {
      const world = { ...this.#services, uploads: this.#engines.get(phoneUploads) };
      await importPhoneUpload(world, file, credentials, signal);
      this.status.say(`${file.name} saved on this computer and added to Preview`);
    } catch (problem) {
      if (!signal.aborted) this.status.fail(`Phone upload: ${wordsOf(problem)}`);
    }
  }

  async #sendAway(credentials: RemoteCredentials, device: string): Promise<void> {
    await remoteControlRequest(this.#services.fetch, { action: 'revoke', ...credentials, device });
    this.state.change({ devices: this.state.get().devices.filter(({ id }) => id !== device) });
  }

  #endSession(): void {
    this.#loops.abort();
    this.#keep(undefined);
    this.state.change(apart);
  }

  /** What a button does, and the sentence that it ends with. */
  async #act(work: (say: (sentence: string) => void) => Promise<string>): Promise<void> {
    if (!this.status.get().isBusy) await this.status.attempt(work, FAILED);
  }

  async #actInSession(
    work: (credentials: RemoteCredentials, say: (sentence: string) => void) => Promise<string>,
  ): Promise<void> {
    const { session } = this.state.get();
    if (session) await this.#act((say) => work(credentialsOf(session), say));
  }

  #amend(part: (session: KeptSession) => Partial<KeptSession>): void {
    const { session } = this.state.get();
    const amended = session && keep(session, { ...session, ...part(session) });
    if (amended !== session) this.#keep(amended);
  }

  #keep(session: KeptSession | undefined): void {
    const { storage } = this.#services;
    this.state.change({ session });
    // On a full disk the session lasts until the next start.
    (session ? storage.set(this.#key, JSON.stringify(session)) : storage.delete(this.#key)).catch(() => {});
  }
}

export const remoteHost: EngineMaker<RemoteHost> = ({ account }, services, engines) =>
  new RemoteHost(account.id, services, engines);
