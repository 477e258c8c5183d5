import { poll } from '../../../shared/waiting.ts';
import { tableStore } from '../../shell/engine/table-store.ts';
import type { Services } from '../../shell/services.ts';
import {
  type OutputAddress,
  PROGRAM_CHANNEL_NAME,
  PROGRAM_STATE_KEY,
  PROGRAM_WISH_NAME,
  type ProgramMessage,
} from '../model/program-message.ts';
import { readProgramMessage } from '../model/read-message.ts';
import { isOwnRelay, RELAY_IDS_KEY, readRelayReply } from '../model/relay.ts';
import { TableFollower } from './follow-tables.ts';
import { fetchRelayTable } from './relay-tables.ts';

const POLL_MS = 1000;

/** For as long an output that opens waits for its console. Without one, it shows what was stored last. */
const CONSOLE_MS = 1000;

/** A poll without an answer must not be the last one. */
const PATIENCE_MS = 10_000;

/** All that an output page's address tells. The relay and its code lead to a console on another computer. */
export type OutputPageAddress = OutputAddress & { readonly relay: string | null; readonly code: string | null };

export function readOutputPageAddress(search: string): OutputPageAddress {
  const query = new URLSearchParams(search);
  return {
    channel: query.get('channel'),
    receiver: query.get('receiver'),
    relay: query.get('relay'),
    code: query.get('code'),
  };
}

/** Whether Program comes from another computer. */
export function isRemote({ relay, code }: OutputPageAddress, { storage }: Pick<Services, 'storage'>): boolean {
  return relay !== null && code !== null && !isOwnRelay(storage.get(RELAY_IDS_KEY), relay);
}

/**
 * Hears every Program that can be read, until the returned function is called. Whatever can't be read changes nothing. A
 * receiver of another computer leaves this one's console alone: its takes belong to another service.
 */
export function followProgram(
  address: OutputPageAddress,
  services: Pick<Services, 'storage' | 'fetch'>,
  hear: (message: ProgramMessage) => void,
): () => void {
  const take = (message: ProgramMessage | undefined): void => {
    if (message) hear(message);
  };
  return isRemote(address, services) ? pollRelay(address, services.fetch, take) : followConsole(services, take);
}

function followConsole(
  services: Pick<Services, 'storage'>,
  take: (message: ProgramMessage | undefined) => void,
): () => void {
  const console = new BroadcastChannel(PROGRAM_CHANNEL_NAME);
  const tables = new TableFollower(
    (name) => tableStore.read(name),
    (message) => take(readProgramMessage(message)),
  );
  const { storage } = services;
  // A Program that was posted while this page opened still comes through the store. After the first message the store
  // could only bring back an older one.
  const stopStore = storage.onChange((key, value) => {
    if (key === PROGRAM_STATE_KEY) tables.hear(value);
  });
  const alone = setTimeout(() => tables.hear(storage.get(PROGRAM_STATE_KEY)), CONSOLE_MS);
  console.onmessage = ({ data }) => {
    clearTimeout(alone);
    stopStore();
    tables.hear(data);
  };
  const wishes = new BroadcastChannel(PROGRAM_WISH_NAME);
  wishes.postMessage(null);
  wishes.close();
  return () => {
    clearTimeout(alone);
    stopStore();
    tables.close();
    console.close();
  };
}

/** Asks the service every second, and never while an answer is still due. */
function pollRelay(
  { relay, code }: OutputPageAddress,
  fetch: Services['fetch'],
  take: (message: ProgramMessage | undefined) => void,
): () => void {
  const url = `/api/output-relay?${new URLSearchParams({ relay: relay ?? '', code: code ?? '' })}`;
  const closing = new AbortController();
  const tables = new TableFollower(
    (name) => fetchRelayTable(fetch, name, relay ?? '', code ?? ''),
    (reply) => take(readRelayReply(reply)),
  );

  const ask = async (): Promise<void> => {
    const patience = new AbortController();
    const timer = setTimeout(() => patience.abort(), PATIENCE_MS);
    try {
      const signal = AbortSignal.any([closing.signal, patience.signal]);
      const reply = await fetch(url, { cache: 'no-store', signal });
      // A refusal is read too: the browser keeps an answer that nobody reads for as long as the page stands.
      const answer: unknown = await reply.json();
      if (reply.ok && !closing.signal.aborted) tables.hear(answer);
    } catch {
      // The picture stays, and the next poll tries again.
    } finally {
      clearTimeout(timer);
    }
  };

  const stop = poll(POLL_MS, ask);
  return () => {
    stop();
    tables.close();
    closing.abort();
  };
}
