import type { Loose } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { PluginRelayEnd, PluginRelayOrder } from './plugin-relay.ts';
import PluginRelay from './plugin-relay.ts?worker&inline';

/** The ways of plug-ins' sound. It can't wait for the page's thread: each chain gets a worker, with a road of its own. */
export class PluginBlocks {
  readonly #secret: string;
  readonly #ends = new Map<unknown, () => void>();

  constructor(secret: string) {
    this.#secret = secret;
  }

  /** Fails with the first block that does. */
  connect({ chain, port }: Loose): Promise<void> {
    this.end(chain);
    return new Promise((resolve, reject) => {
      if (typeof chain !== 'string' || !(port instanceof MessagePort)) throw new Refusal('Invalid chain');
      const relay = new PluginRelay();
      this.#ends.set(chain, () => {
        relay.terminate();
        resolve();
      });
      relay.onmessage = ({ data: { reason, code } }: MessageEvent<PluginRelayEnd>) => {
        relay.terminate();
        reject(new Refusal(reason, code));
      };
      relay.postMessage({ secret: this.#secret, chain, port } satisfies PluginRelayOrder, [port]);
    });
  }

  end(chain: unknown): void {
    this.#ends.get(chain)?.();
    this.#ends.delete(chain);
  }
}
