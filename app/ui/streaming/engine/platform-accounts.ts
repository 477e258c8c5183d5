import { isListOf } from '../../../shared/check.ts';
import {
  type ConnectablePlatform,
  connectablePlatforms,
  forEachPlatform,
} from '../../../shared/connectable-platforms.ts';
import { askService, type ServiceReply, said } from '../../shell/engine/ask-service.ts';
import { Turns } from '../../shell/engine/turns.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { type FacebookPages, isConnection, isFacebookPage } from '../model/connections.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { markDisconnected, markUnchecked, takeConnection } from '../operations/connections.ts';

function pagesOf({ ok, body }: ServiceReply): Omit<FacebookPages, 'loading'> {
  const { pages = [], missingPermissions, error } = body ?? {};
  if (!ok || !body || !isListOf(isFacebookPage)(pages)) {
    return { pages: [], status: said(error, 'Could not load Facebook Pages') };
  }
  if (Array.isArray(missingPermissions) && missingPermissions.length > 0) {
    return { pages, status: 'Reconnect Facebook and grant Page listing and publishing permissions.' };
  }
  const status =
    pages.length > 0
      ? 'Choose the Page for each Facebook destination.'
      : 'No Pages with content-creation access were returned. Check your Page access and reconnect.';
  return { pages, status };
}

/** The account's connections to the platforms. The service holds them; here stands what it last said. */
export class PlatformAccounts implements Engine {
  readonly #shell: Shell;
  readonly #fetch: typeof fetch;
  /** Raised by a disconnect: what was asked before it would bring the connection back. */
  readonly #sessions = forEachPlatform(() => new Turns());
  #closed = false;

  constructor(shell: Shell, fetch: typeof globalThis.fetch) {
    this.#shell = shell;
    this.#fetch = fetch;
  }

  async loadFacebookPages(): Promise<void> {
    const { facebookPages } = this.#shell.state.streaming;
    if (facebookPages.loading) return;
    this.#shell.run(changeStreaming, { facebookPages: { ...facebookPages, loading: true } });
    const reply = await this.ask('facebook', 'pages');
    if (reply) this.#shell.run(changeStreaming, { facebookPages: { ...pagesOf(reply), loading: false } });
  }

  close(): void {
    this.#closed = true;
  }

  /** Whether the service says that the platform is connected. `isUnasked`: nobody waits for a word on it. */
  async check(platform: ConnectablePlatform, isUnasked = false): Promise<boolean> {
    const reply = await this.ask(platform, 'oauth/status');
    if (!reply) return false;
    if (!reply.ok || !isConnection(reply.body)) {
      this.#shell.run(markUnchecked, platform);
      return false;
    }
    this.#shell.run(takeConnection, platform, reply.body, isUnasked);
    if (platform === 'facebook' && reply.body.connected) await this.loadFacebookPages();
    return reply.body.connected;
  }

  /** Nothing changes here before the service has let go: it would show as connected again at the next start. */
  async disconnect(platform: ConnectablePlatform): Promise<void> {
    const reply = await this.ask(platform, 'oauth/disconnect', {});
    if (!reply) return;
    // Whatever answers with a page instead of a record is not the service.
    if (reply.ok && reply.body) {
      this.#sessions[platform].take();
      this.#shell.run(markDisconnected, platform);
      return;
    }
    const status = `${connectablePlatforms[platform].name} could not be disconnected. Try again when online.`;
    this.#shell.run(changeStreaming, { status });
  }

  /** Nothing when the answer has come too late to count. */
  async ask(platform: ConnectablePlatform, path: string, post?: object): Promise<ServiceReply | undefined> {
    const isCurrent = this.#sessions[platform].watch();
    const reply = await askService(this.#fetch, `/api/${platform}/${path}`, post);
    return this.#closed || !isCurrent() ? undefined : reply;
  }
}

export const platformAccounts: EngineMaker<PlatformAccounts> = (shell, { fetch }) => new PlatformAccounts(shell, fetch);
