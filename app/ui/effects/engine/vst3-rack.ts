import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { MOST_PLUGINS, type Vst3Chains, validateVst3Chains } from '../../../shared/vst3-chains.ts';
import type { Vst3PluginInfo } from '../../../shared/vst3-request.ts';
import { Alarm } from '../../../shared/waiting.ts';
import { LateCount } from '../../audio/plugins/late-count.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { Signal } from '../../shell/signal.ts';
import { HostedChain, type Vst3Chain } from './hosted-chain.ts';
import type { Vst3Library } from './vst3-library.ts';
import { Vst3Path } from './vst3-path.ts';

const NO_DESKTOP = 'VST3 effects require Corvellan Desktop with the native host';
const LATE = 'The plugins came too late and were bypassed for a moment: this computer is busy';
/** A knob that has stood still for so long was let go. */
const SETTLED_MS = 500;

/** Where a rack's chains are kept. A chain that hasn't changed stays the same list. */
export type PluginKeeper = {
  get(): Vst3Chains;
  subscribe(listener: () => void): () => void;
  set(chainId: string, chain: Vst3Chain): void;
  /** A chain has gone dry, for good or for a moment, whether or not its window is open. */
  warn(chainId: string, sentence: string): void;
};

const noPlugins: Vst3Chain = [];

/** Runs the plug-ins of many strips in the host. It follows their keeper, and hands back what is turned in them. */
export class Vst3Rack {
  readonly library: Vst3Library;
  /** Of all chains, since the start. */
  readonly late = new LateCount();
  readonly #keeper: PluginKeeper;
  readonly #hosted = new Map<string, HostedChain>();
  readonly #revision = new Signal(0);
  /** The chains in which something was turned that isn't stored yet. */
  readonly #turned = new Set<string>();
  readonly #resting = new Alarm();
  #storing: Promise<void> | undefined;
  readonly #stopFollowing: () => void;
  #closed = false;

  constructor(library: Vst3Library, keeper: PluginKeeper) {
    this.library = library;
    this.#keeper = keeper;
    this.#stopFollowing = keeper.subscribe(() => {
      for (const chain of this.#hosted.values()) if (chain.isNeeded) void chain.follow();
      this.#notify();
    });
  }

  /** Hears when a chain, its latency or its trouble may have changed. Ends with the returned function. */
  readonly subscribe = this.#revision.subscribe;

  chainOf(chainId: string): Vst3Chain {
    const chains = this.#keeper.get();
    return (Object.hasOwn(chains, chainId) && chains[chainId]) || noPlugins;
  }

  /** In seconds. It stays when the plug-ins are bypassed, or their process has died. */
  latency(chainId: string): number {
    return this.#hosted.get(chainId)?.path?.latency ?? 0;
  }

  /** Why the chain isn't heard. Empty when it is. */
  troubleOf(chainId: string): string {
    return this.#hosted.get(chainId)?.trouble ?? '';
  }

  /** Stands for the chain's present process. Nothing while it has none. */
  processOf(chainId: string): object | undefined {
    return this.#hosted.get(chainId)?.loaded;
  }

  /** Answers with the node at which the chain's sound comes out. */
  attach(_: BaseAudioContext, chainId: string, input: AudioNode): AudioNode {
    const chain = this.#hostedChain(chainId);
    if (!chain) return input;
    chain.path ??= new Vst3Path(input);
    void chain.follow({ retry: true });
    return chain.path.output;
  }

  /** The chain stays, with all that was turned in it. */
  detach(chainId: string): void {
    const chain = this.#hosted.get(chainId);
    if (!chain?.path) return;
    chain.path.close();
    chain.path = undefined;
    void chain.follow();
  }

  /** Keeps the chain in the host, also while no sound runs, until the returned function is called. */
  prepareEditor(chainId: string): () => void {
    const chain = this.#hostedChain(chainId);
    if (!chain) return () => {};
    chain.editors += 1;
    void chain.follow();
    return () => {
      chain.editors -= 1;
      void chain.follow();
    };
  }

  /** Something is being turned. Once that rests it is stored, and can be undone. */
  noteEdit(chainId: string): void {
    this.#turned.add(chainId);
    this.#resting.set(SETTLED_MS, () => void this.storeTurned());
  }

  /** Without waiting for it to rest: an undo would take back the step before it. Nothing while all is stored. */
  storeTurned(): Promise<void> | undefined {
    this.#resting.stop();
    if (this.#turned.size === 0) return this.#storing;
    const chains = [...this.#turned].map((id) => this.captureChain(id).catch(() => {}));
    this.#turned.clear();
    const storing: Promise<void> = Promise.all([this.#storing, ...chains]).then(() => {
      if (this.#storing === storing) this.#storing = undefined;
    });
    this.#storing = storing;
    return storing;
  }

  /** Loads the list anew, and changes nothing when that fails. `store`: for whoever changes more in the same step. */
  async configure(chainId: string, list: Vst3Chain, store = (loaded: Vst3Chain) => this.#keeper.set(chainId, loaded)) {
    validateVst3Chains({ [chainId]: list });
    const hasInstrument = list.some(({ instrument }) => instrument);
    refuseUnless(!hasInstrument, 'Choose an instrument track in the song recorder for VST3 instruments');
    const chain = this.#hostedChain(chainId);
    refuseUnless(chain !== undefined || list.length === 0, NO_DESKTOP);
    await (chain ? chain.configure(list, store) : store(list));
  }

  /** With its present settings, which are stored too. */
  async captureChain(chainId: string): Promise<Vst3Chain> {
    await this.#hosted.get(chainId)?.capture();
    return this.chainOf(chainId);
  }

  /** Stores the present settings of every chain. */
  async state(): Promise<void> {
    await Promise.all([...this.#hosted.values()].map((chain) => chain.capture())).catch((problem) => {
      throw new Refusal(`VST3 state unavailable; snapshot canceled (${sentenceOf(problem, 'no answer')})`);
    });
  }

  /** At the end of the chain. Answers with its place. */
  async add(chainId: string, plugin: Vst3PluginInfo): Promise<number> {
    const list = await this.captureChain(chainId);
    refuseUnless(list.length < MOST_PLUGINS, 'This track already has 8 VST3 effects');
    await this.configure(chainId, [...list, { ...plugin, bypass: false }]);
    return list.length;
  }

  /** Where the settings can't be had, with the stored ones. */
  async reload(chainId: string): Promise<void> {
    await this.configure(chainId, await this.#latest(chainId));
  }

  /** Also where the rest can't be loaded. */
  async remove(chainId: string, index: number): Promise<void> {
    this.#keeper.set(chainId, (await this.#latest(chainId)).toSpliced(index, 1));
    await this.#hosted.get(chainId)?.follow();
  }

  async moveUp(chainId: string, index: number): Promise<void> {
    const list = await this.captureChain(chainId);
    await this.configure(chainId, list.toSpliced(index - 1, 2, ...list.slice(index - 1, index + 1).reverse()));
  }

  bypass(chainId: string, index: number, bypass: boolean): void {
    const list = this.chainOf(chainId).map((insert, place) => (place === index ? { ...insert, bypass } : insert));
    this.#keeper.set(chainId, list);
  }

  /** After a project has put its chains into the keeper: waits for them, and tells of those that stay dry. */
  async restore(nameOf: (chainId: string) => string): Promise<readonly string[]> {
    const warnings: string[] = [];
    for (const [chainId, list] of Object.entries(this.#keeper.get())) {
      const trouble = list.length > 0 && (await this.#troubleAfterRestore(chainId));
      if (trouble) warnings.push(`${nameOf(chainId)}: plugins bypassed (${trouble})`);
    }
    return warnings;
  }

  close(): void {
    this.#closed = true;
    this.#stopFollowing();
    this.#resting.stop();
    for (const [chainId, chain] of this.#hosted) {
      chain.editors = 0;
      this.detach(chainId);
      void chain.follow();
    }
  }

  #latest(chainId: string): Promise<Vst3Chain> {
    return this.captureChain(chainId).catch(() => this.chainOf(chainId));
  }

  async #troubleAfterRestore(chainId: string): Promise<string> {
    const { bridge } = this.library;
    if (!bridge) return NO_DESKTOP;
    const chain = this.#hosted.get(chainId);
    if (chain?.isNeeded) return chain.follow({ retry: true }).then(() => chain.trouble);
    // Better now than when the mixer starts.
    const { plugins, scanning } = await bridge({ op: 'status' });
    const isListed = ({ path, classId }: Vst3Chain[number]) =>
      plugins.some((one) => one.path === path && one.classId === classId);
    return scanning || this.chainOf(chainId).every(isListed) ? '' : 'Saved VST3 effect class is unavailable or skipped';
  }

  #hostedChain(chainId: string): HostedChain | undefined {
    const { bridge } = this.library;
    const known = this.#hosted.get(chainId);
    if (known || !bridge) return known;
    let told = '';
    const chain = new HostedChain(chainId, bridge, {
      stored: () => (this.#closed ? noPlugins : this.chainOf(chainId)),
      store: (list) => this.#keeper.set(chainId, list),
      onChange: () => {
        if (chain.trouble && chain.trouble !== told) {
          this.late.total += 1;
          this.#keeper.warn(chainId, chain.trouble);
          // Its modules may have been quarantined.
          void this.library.refreshCatalog();
        }
        told = chain.trouble;
        this.#notify();
      },
      onLate: () => this.late.add(() => this.#keeper.warn(chainId, LATE)),
    });
    this.#hosted.set(chainId, chain);
    return chain;
  }

  #notify(): void {
    this.#revision.set(this.#revision.get() + 1);
  }
}
