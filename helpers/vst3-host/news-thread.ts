import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import { MOST_PLUGINS } from '../../app/shared/vst3-chains.ts';
import { ComponentHandler } from './abi/interfaces.ts';
import { type Address, OK, ours } from './abi/objects.ts';
import type { Move } from './protocol.ts';

/** What a plug-in tells by itself. */
export type News = {
  /** Whom it tells. */
  readonly handler: Address;
  /** How often it has told of a change. */
  readonly edits: number;
};

/** Each has a place for every plug-in of a chain. */
type NewsThreadData = { readonly handlers: BigInt64Array; readonly edits: Int32Array; readonly port: MessagePort };

/** Begins the thread. By `moves` comes what is turned in an editor, which the processor doesn't know yet. */
export function openNews(): { readonly moves: MessagePort; readonly of: (index: number) => News } {
  const handlers = new BigInt64Array(new SharedArrayBuffer(MOST_PLUGINS * 8));
  const edits = new Int32Array(new SharedArrayBuffer(MOST_PLUGINS * 4));
  const { port1, port2 } = new MessageChannel();
  new Worker(__filename, {
    workerData: { handlers, edits, port: port2 } satisfies NewsThreadData,
    transferList: [port2],
  });
  const of = (index: number): News => ({
    get handler() {
      Atomics.wait(handlers, index, 0n);
      return Atomics.load(handlers, index);
    },
    get edits() {
      return Atomics.load(edits, index);
    },
  });
  return { moves: port1, of };
}

/**
 * Hears the plug-ins, and waits for none. Those made with JUCE tell their news on a thread of their own, and whoever opens
 * an editor waits for that one: if the same thread had to hear the news, each would wait for the other.
 */
export function runNewsThread({ handlers, edits, port }: NewsThreadData): void {
  for (const index of handlers.keys()) {
    const noted = () => {
      Atomics.add(edits, index, 1);
      return OK;
    };
    const handler = ours(ComponentHandler, {
      beginEdit: () => OK,
      performEdit(parameter, value) {
        port.postMessage({ op: 'move', index, parameter, value } satisfies Move);
        return noted();
      },
      endEdit: noted,
      restartComponent: noted,
    });
    Atomics.store(handlers, index, handler);
    Atomics.notify(handlers, index);
  }
  // For as long as the process lives.
  port.ref();
}
