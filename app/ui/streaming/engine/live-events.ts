import { isOneOf, isText } from '../../../shared/check.ts';
import type { Loose } from '../../../shared/record.ts';
import { said } from '../../shell/engine/ask-service.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import type { StreamDestination } from '../model/destination.ts';
import { isSending } from '../model/streaming-state.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { markPreparing, takeFacebookEvent, takeYouTubeEvent } from '../operations/live-events.ts';
import { type PlatformAccounts, platformAccounts } from './platform-accounts.ts';

const isVisibility = isOneOf(['private', 'unlisted', 'public']);

const ways = {
  youtube: {
    name: 'YouTube',
    path: 'live/private',
    preparing: 'Preparing private YouTube Live event...',
    incomplete: 'YouTube did not return an ingest URL and stream key',
  },
  facebook: {
    name: 'Facebook',
    path: 'live/prepare',
    preparing: 'Preparing Facebook Page live event…',
    incomplete: 'Facebook did not return a stream address',
  },
} as const;

type LiveEvent = Loose & { readonly ingestUrl: string; readonly streamKey: string };

/** Has YouTube or Facebook make the event for a destination, and takes over its server and key. */
export class LiveEvents implements Engine {
  readonly #shell: Shell;
  readonly #accounts: PlatformAccounts;

  constructor(shell: Shell, accounts: PlatformAccounts) {
    this.#shell = shell;
    this.#accounts = accounts;
  }

  async prepareYouTubeLive(id: string): Promise<void> {
    const destination = this.#find(id, 'youtube');
    if (!destination) return;
    if (!this.#shell.state.streaming.connections.youtube.connected) {
      return this.#tell('Connect the Orvalend LLC YouTube channel first');
    }
    const { audience, latency, resolution, scheduleMode, visibility } = destination;
    // The service may stand in another time zone.
    const scheduledAt = new Date(destination.scheduledAt).toJSON() ?? '';
    const wish = { audience, latency, resolution, scheduledAt, scheduleMode, visibility };
    const event = await this.#prepare(destination, 'youtube', wish);
    if (!event) return;
    const { ingestUrl, streamKey, backupUrl, watchUrl } = event;
    const fields = {
      ingestUrl,
      streamKey,
      backupUrl: said(backupUrl, destination.backupUrl),
      visibility: isVisibility(event.visibility) ? event.visibility : 'private',
    };
    this.#shell.run(takeYouTubeEvent, id, fields, said(watchUrl, ''));
  }

  async prepareFacebookLive(id: string): Promise<void> {
    const destination = this.#find(id, 'facebook');
    if (!destination) return;
    const { facebookPageId: pageId, scheduleMode } = destination;
    if (!pageId) return this.#tell('Choose a Facebook Page first');
    const event = await this.#prepare(destination, 'facebook', { pageId, scheduleMode, confirm: true });
    if (!event || this.#find(id, 'facebook')?.facebookPageId !== pageId) return;
    const { ingestUrl, streamKey, liveId, pageName } = event;
    const fields = { ingestUrl, streamKey, facebookLiveId: said(liveId, '') };
    this.#shell.run(takeFacebookEvent, id, fields, said(pageName, 'the Page'));
  }

  close(): void {}

  #find(id: string, platform: keyof typeof ways): StreamDestination | undefined {
    const { destinations, preparingIds } = this.#shell.state.streaming;
    if (preparingIds.includes(id)) return undefined;
    return destinations.find((destination) => destination.id === id && destination.platform === platform);
  }

  /** Nothing when it was refused or has failed, and the status says why; or when it no longer counts. */
  async #prepare(
    destination: StreamDestination,
    platform: keyof typeof ways,
    wish: object,
  ): Promise<LiveEvent | undefined> {
    const { id, broadcastTitle: title, broadcastDescription: description } = destination;
    const way = ways[platform];
    // A new key would move the running broadcast to the new event.
    const isOnAir = (one: StreamDestination) => isSending(this.#shell.state.streaming, one);
    const refusal = `Turn off this ${way.name} destination before replacing its event; other live outputs can continue.`;
    if (isOnAir(destination)) return void this.#tell(refusal);
    this.#tell(way.preparing);
    this.#shell.run(markPreparing, id, true);
    const reply = await this.#accounts.ask(platform, way.path, { title, description, ...wish });
    this.#shell.run(markPreparing, id, false);
    const present = this.#find(id, platform);
    if (!reply || !present) return undefined;
    if (isOnAir(present)) return void this.#tell(refusal);
    const { ingestUrl, streamKey, error, ...rest } = reply.body ?? {};
    if (reply.ok && isText(ingestUrl) && ingestUrl && isText(streamKey) && streamKey) {
      return { ...rest, ingestUrl, streamKey };
    }
    this.#tell(said(error, reply.status === 0 ? `Could not prepare ${way.name} Live` : way.incomplete));
    this.#shell.say(`${way.name} Live setup needs attention`);
    return undefined;
  }

  #tell(status: string): void {
    this.#shell.run(changeStreaming, { status });
  }
}

export const liveEvents: EngineMaker<LiveEvents> = (shell, _, engines) =>
  new LiveEvents(shell, engines.get(platformAccounts));
