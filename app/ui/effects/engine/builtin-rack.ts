import { refuseUnless } from '../../../shared/refusal.ts';
import type { DenoiseAction } from '../../audio/studio-processor.ts';
import { hasWorklet, loadWorklet } from '../../audio/worklet-loader.ts';
import { Signal } from '../../shell/signal.ts';
import { type BuiltinChains, type BuiltinInsert, validateBuiltinChains } from '../model/builtin-insert.ts';
import type { EffectProcessor } from '../model/effect-definition.ts';
import { chainLatency } from '../model/latency.ts';
import { InsertGraph } from './insert-graph.ts';
import { workletOf } from './insert-stage.ts';

/** Where a rack's chains are kept. A chain that hasn't changed stays the same list. */
export type ChainKeeper = {
  get(): BuiltinChains;
  subscribe(listener: () => void): () => void;
  set(stripId: string, chain: readonly BuiltinInsert[]): void;
};

const unavailable: Readonly<Record<EffectProcessor, string>> = {
  'studio-dynamics': 'Advanced dynamics unavailable; these inserts use a dry safety path. Other effects remain active.',
  'studio-restoration': 'Vocal Tune / Music Denoise could not start; dry audio is preserved.',
};

const noInserts: readonly BuiltinInsert[] = [];

/** Makes the chains of many strips sound. It follows their keeper, whoever changed them there. */
export class BuiltinRack {
  /** The last trouble, in one sentence. Empty without any. */
  readonly message = new Signal('');
  /** Hears when a chain has changed, and with it perhaps a latency. */
  readonly subscribe: ChainKeeper['subscribe'];
  readonly #keeper: ChainKeeper;
  readonly #attached = new Map<string, { readonly graph: InsertGraph; chain: readonly BuiltinInsert[] }>();
  #stopFollowing: (() => void) | undefined;

  constructor(keeper: ChainKeeper) {
    this.#keeper = keeper;
    this.subscribe = (listener) => keeper.subscribe(listener);
  }

  chainOf(stripId: string): readonly BuiltinInsert[] {
    const chains = this.#keeper.get();
    return (Object.hasOwn(chains, stripId) && chains[stripId]) || noInserts;
  }

  /** Nothing while the strip isn't attached. */
  graphOf(stripId: string): InsertGraph | undefined {
    return this.#attached.get(stripId)?.graph;
  }

  sampleRate(stripId: string): number {
    return this.graphOf(stripId)?.output.context.sampleRate ?? 48_000;
  }

  /** In seconds, and a whole number of samples. */
  latency(stripId: string): number {
    return chainLatency(this.chainOf(stripId), this.sampleRate(stripId));
  }

  /** Refuses a chain that isn't sound, and changes nothing then. */
  configure(stripId: string, chain: readonly BuiltinInsert[]): void {
    validateBuiltinChains({ [stripId]: chain });
    this.#keeper.set(stripId, chain);
  }

  /** Does nothing when the insert is gone. */
  change(stripId: string, insertId: string, changed: (insert: BuiltinInsert) => BuiltinInsert): void {
    const chain = this.chainOf(stripId);
    const next = chain.map((insert) => (insert.id === insertId ? changed(insert) : insert));
    if (next.some((insert, index) => insert !== chain[index])) this.configure(stripId, next);
  }

  command(stripId: string, insertId: string, action: DenoiseAction): void {
    const graph = this.graphOf(stripId);
    refuseUnless(graph !== undefined, 'Start the mixer before learning noise');
    const stage = graph.stageOf(insertId);
    refuseUnless(stage?.takesCommands === true, 'Start the mixer and wait for Music Denoise to load');
    stage.command(action);
  }

  /** Answers with the node that carries the strip's processed sound, in stereo. */
  attach(context: BaseAudioContext, stripId: string, input: AudioNode): AudioNode {
    const known = this.graphOf(stripId);
    if (known) return known.output;
    const chain = this.chainOf(stripId);
    const graph = new InsertGraph(input, chain, {
      onMessage: (sentence) => this.message.set(sentence),
      onProfile: (insertId, profile) =>
        this.change(stripId, insertId, ({ profile: _, ...insert }) => (profile ? { ...insert, profile } : insert)),
    });
    this.#attached.set(stripId, { graph, chain });
    this.#stopFollowing ??= this.#keeper.subscribe(() => this.#follow());
    // Needed or not: the first script moves the whole context to another thread, better now than during the sermon.
    void this.#load(context, 'studio-dynamics');
    this.#loadFor(context, chain);
    return graph.output;
  }

  /** The chain stays. */
  detach(stripId: string): void {
    this.graphOf(stripId)?.dispose();
    this.#attached.delete(stripId);
    if (this.#attached.size > 0) return;
    this.#stopFollowing?.();
    this.#stopFollowing = undefined;
  }

  close(): void {
    for (const stripId of [...this.#attached.keys()]) this.detach(stripId);
  }

  #follow(): void {
    for (const [stripId, strip] of this.#attached) {
      const chain = this.chainOf(stripId);
      if (chain === strip.chain) continue;
      strip.chain = chain;
      strip.graph.update(chain);
      this.#loadFor(strip.graph.output.context, chain);
    }
  }

  #loadFor(context: BaseAudioContext, chain: readonly BuiltinInsert[]): void {
    for (const worklet of new Set(chain.map(({ kind }) => workletOf(kind)))) {
      if (worklet) void this.#load(context, worklet);
    }
  }

  async #load(context: BaseAudioContext, worklet: EffectProcessor): Promise<void> {
    if (hasWorklet(context, worklet)) return;
    const hasCome = await loadWorklet(context, worklet).then(
      () => true,
      () => false,
    );
    const strips = [...this.#attached.values()].filter(({ graph }) => graph.output.context === context);
    if (strips.length === 0) return;
    if (!hasCome) return this.message.set(unavailable[worklet]);
    for (const { graph, chain } of strips) graph.update(chain);
    if (this.message.get() === unavailable[worklet]) this.message.set('');
  }
}
