import { tableStore } from '../../shell/engine/table-store.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import {
  PROGRAM_CHANNEL_NAME,
  PROGRAM_STATE_KEY,
  PROGRAM_WISH_NAME,
  programMessage,
} from '../model/program-message.ts';
import { outputRelayMessage, RELAY_IDS_KEY, withRelayId } from '../model/relay.ts';
import { ensureStreamOutputChannel } from '../operations/channels.ts';
import { OutputRelay } from './output-relay.ts';
import { Pace } from './pace.ts';

/** No window shows more than one Program a frame. */
const FRAME_MS = 17;

/** Tells every output what Program is, from now on: open windows, windows that open later, and other computers. */
export function publishProgram(shell: Shell, { storage, fetch }: Services): () => void {
  const windows = new BroadcastChannel(PROGRAM_CHANNEL_NAME);
  const wishes = new BroadcastChannel(PROGRAM_WISH_NAME);
  const relay = new OutputRelay(fetch);
  // A full disk must not keep Program from the windows that are open. The shell tells the operator about it.
  const store = (key: string, value: unknown): void => void storage.set(key, value).catch(() => {});

  const tell = (): void => windows.postMessage(tableStore.named(programMessage(shell.state)));
  // What is stored may be old: a full disk takes no new Program.
  wishes.onmessage = tell;
  const publishing = new Pace(FRAME_MS, () => {
    const message = programMessage(shell.state);
    tell();
    store(PROGRAM_STATE_KEY, message);
    relay.send(outputRelayMessage(shell.state.outputs, message));
  });

  store(RELAY_IDS_KEY, withRelayId(storage.get(RELAY_IDS_KEY), shell.state.outputs.relayId));
  shell.run(ensureStreamOutputChannel);
  publishing.ask();
  const stop = shell.watch(programMessage, () => publishing.ask());

  return () => {
    stop();
    publishing.flush();
    relay.close();
    wishes.close();
    windows.close();
  };
}
