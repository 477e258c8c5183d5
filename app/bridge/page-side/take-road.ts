import { joinBlock } from '../../shared/joined-block.ts';
import { asRecord } from '../../shared/record.ts';
import { Refusal, type RefusalCode } from '../../shared/refusal.ts';
import TakeRelay from './take-relay.ts?worker&inline';

export type TakeRelayOrder = { readonly secret: string; readonly id: number; readonly request: unknown };

/** An error of its own kind wouldn't outlast the way to the page. */
export type TakeRelayAnswer = {
  readonly id: number;
  readonly value?: unknown;
  readonly failure?: {
    readonly reason: string;
    readonly code: RefusalCode | undefined;
    readonly isRefusal: boolean;
  };
};

/** The recorder's way to the host. A take can't wait for the page's thread: it has a worker, with a road of its own. */
export class TakeRoad {
  readonly #secret: string;
  #relay: Worker | undefined;
  #lastId = 0;
  readonly #waiting = new Map<number, (answer: TakeRelayAnswer) => void>();

  constructor(secret: string) {
    this.#secret = secret;
  }

  ask(request: unknown): Promise<unknown> {
    this.#relay ??= this.#open();
    const relay = this.#relay;
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId;
      this.#waiting.set(id, ({ value, failure }) => {
        if (!failure) resolve(value);
        else reject(failure.isRefusal ? new Refusal(failure.reason, failure.code) : new Error(failure.reason));
      });
      // A copy: the page still draws the block itself.
      const sent = joinBlock(request);
      const { joined } = asRecord(sent);
      const order: TakeRelayOrder = { secret: this.#secret, id, request: sent };
      relay.postMessage(order, joined instanceof Float32Array ? [joined.buffer] : []);
    });
  }

  #open(): Worker {
    const relay = new TakeRelay();
    relay.onmessage = ({ data }: MessageEvent<TakeRelayAnswer>) => {
      const answer = this.#waiting.get(data.id);
      this.#waiting.delete(data.id);
      answer?.(data);
    };
    return relay;
  }
}
