import type { PluginAnswer, Vst3BlockMessage } from '../../../shared/vst3-request.ts';

const MOST_ON_THEIR_WAY = 6;

/** How a processor asks for blocks. `isFree`: there is room for one more on its way. */
export type BlockLine<Block> = { readonly isFree: boolean; post(block: Block): void };

/** A processor's own way to its plug-ins, past the page. What an earlier way still brings is dropped. */
export class PluginLine implements BlockLine<Vst3BlockMessage> {
  readonly #hear: (answer: PluginAnswer) => void;
  #port: MessagePort | undefined;
  #onTheirWay = 0;

  constructor(hear: (answer: PluginAnswer) => void) {
    this.#hear = hear;
  }

  get isFree(): boolean {
    return this.#port !== undefined && this.#onTheirWay < MOST_ON_THEIR_WAY;
  }

  connect(port: MessagePort): void {
    this.#port?.close();
    this.#port = port;
    this.#onTheirWay = 0;
    port.onmessage = ({ data }: MessageEvent<PluginAnswer>) => {
      if (port !== this.#port) return;
      this.#onTheirWay -= 1;
      this.#hear(data);
    };
  }

  post(block: Vst3BlockMessage): void {
    this.#onTheirWay += 1;
    this.#port?.postMessage(block);
  }
}
