import {
  REMOTE_CONTROL_PATH,
  type RemoteControlMessage,
  type RemoteControlReply,
} from '../../../shared/remote-relay.ts';
import { askRelay } from '../../shell/engine/ask-relay.ts';

const PATIENCE_MS = 7000;

export function remoteControlRequest<Message extends RemoteControlMessage>(
  fetch: typeof globalThis.fetch,
  message: Message,
  signal = AbortSignal.timeout(PATIENCE_MS),
): Promise<RemoteControlReply<Message['action']>> {
  return askRelay(fetch, { path: REMOTE_CONTROL_PATH, message, signal, failure: 'Remote request failed' });
}

export const base64ToBytes = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
