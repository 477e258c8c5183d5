import { loadWorklet } from '../../audio/worklet-loader.ts';
import type { BuiltinInsert } from '../model/builtin-insert.ts';
import { InsertGraph } from './insert-graph.ts';

/**
 * The processors that a strip, the master or the stream has by itself. They are those of the effects, but their settings
 * stand in that strip's own record.
 */
export class CoreChain {
  readonly #graph: InsertGraph;
  #chain: readonly BuiltinInsert[];
  #isClosed = false;

  constructor(input: AudioNode, chain: readonly BuiltinInsert[]) {
    this.#chain = chain;
    this.#graph = new InsertGraph(input, chain, { onMessage() {}, onProfile() {} }, 'max');
    // Without it the sound passes dry, and the rack of the same context says so.
    loadWorklet(input.context, 'studio-dynamics').then(
      () => this.#isClosed || this.#graph.update(this.#chain),
      () => {},
    );
  }

  get output(): GainNode {
    return this.#graph.output;
  }

  /** dB: the most that any of them turns down. */
  get reduction(): number {
    return this.#graph.reduction();
  }

  /** The same list again does nothing. */
  set(chain: readonly BuiltinInsert[]): void {
    if (chain === this.#chain) return;
    this.#chain = chain;
    this.#graph.update(chain);
  }

  close(): void {
    this.#isClosed = true;
    this.#graph.dispose();
  }
}
