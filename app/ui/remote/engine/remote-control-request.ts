import { asRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import {
  REMOTE_CONTROL_PATH,
  type RemoteControlMessage,
  type RemoteControlReply,
} from '../../../shared/remote-relay.ts';
import { said } from '../../shell/engine/ask-service.ts';

const PATIENCE_MS = 7000;

export class RemoteRefusal extends Refusal {
  /** The service knows this session no more: asking again is in vain. */
  readonly ended: boolean;

  constructor(sentence: string, ended: boolean) {
    super(sentence);
    this.ended = ended;
  }
}

/** A request that times out or gets no JSON fails as `fetch` lets it. */
export async function remoteControlRequest<Message extends RemoteControlMessage>(
  fetch: typeof globalThis.fetch,
  message: Message,
  signal = AbortSignal.timeout(PATIENCE_MS),
): Promise<RemoteControlReply<Message['action']>> {
  const response = await fetch(REMOTE_CONTROL_PATH, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(message),
    cache: 'no-store',
    signal,
  });
  const reply = await response.json();
  if (response.ok) return reply;
  const { error, ended } = asRecord(reply);
  throw new RemoteRefusal(said(error, 'Remote request failed'), ended === true);
}

export const base64ToBytes = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
