import { isRecordOf, isText } from '../../../shared/check.ts';
import type { Shell } from '../../shell/shell.ts';
import type { OutputState } from '../model/output-channel.ts';

type Relay = Pick<OutputState, 'relayId' | 'relayCode'>;

const isRelay = isRecordOf<Relay>({ relayId: isText, relayCode: isText });

/**
 * Receivers go on when a console that crashed is loaded again. The window notes their link and takes the note away
 * whenever its page ends in good order, so only a crash leaves one: a new start or a reload draws a new link.
 */
export function keepRelayThroughCrash(shell: Shell): () => void {
  const key = `corvellan-relay-of-window:${shell.account.id}`;
  try {
    const left: unknown = JSON.parse(sessionStorage.getItem(key) ?? 'null');
    const { relayId, relayCode } = isRelay(left) ? left : shell.state.outputs;
    shell.run((state) => ({ state: { ...state, outputs: { ...state.outputs, relayId, relayCode } } }));
    sessionStorage.setItem(key, JSON.stringify({ relayId, relayCode }));
  } catch {
    // This window keeps nothing.
    return () => {};
  }
  const forget = () => sessionStorage.removeItem(key);
  addEventListener('pagehide', forget);
  return () => {
    removeEventListener('pagehide', forget);
    forget();
  };
}
