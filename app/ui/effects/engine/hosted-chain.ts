import { isOneOf } from '../../../shared/check.ts';
import { inTurn } from '../../../shared/in-turn.ts';
import { sameContent } from '../../../shared/keep.ts';
import { refusalCodeOf, refuseUnless } from '../../../shared/refusal.ts';
import { type Vst3Insert, validateVst3Chains } from '../../../shared/vst3-chains.ts';
import type { Vst3Bridge } from '../../../shared/vst3-request.ts';
import { until } from '../../../shared/waiting.ts';
import { loadWorklet } from '../../audio/worklet-loader.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Vst3Path } from './vst3-path.ts';

const EDITING_RATE = 48_000;
/** The host itself has died, and all processes with it; or the next one is asked for a chain that it never had. */
const endsWithHost = (problem: unknown) => isOneOf(['host-gone', 'plugins-gone'])(refusalCodeOf(problem));
const RETURNING = 'The plugins are starting again, with the desktop program';
const LOOK_MS = 500;

export type Vst3Chain = readonly Vst3Insert[];

/** What the host runs: the list as it was last seen there, whatever has been turned since. */
type Loaded = { list: Vst3Chain; readonly sampleRate: number; readonly latency: number };

type Surroundings = {
  stored(): Vst3Chain;
  store(list: Vst3Chain): void;
  /** Its latency, its process or its trouble is another. */
  onChange(): void;
  /** Some of its sound came too late, and was left dry. */
  onLate(): void;
};

const withoutBypass = (list: Vst3Chain) => list.map(({ bypass: _, ...insert }) => insert);

/** Keeps one chain's process in the host as the stored list says, for as long as sound or an editor needs it. */
export class HostedChain {
  path: Vst3Path | undefined;
  editors = 0;
  /** Another record for every new process. */
  loaded: Loaded | undefined;
  /** Why its sound is dry. */
  trouble = '';
  readonly #id: string;
  readonly #bridge: Vst3Bridge;
  readonly #around: Surroundings;
  /** A list that couldn't be loaded isn't tried again unasked. */
  #refused: Vst3Chain | undefined;
  /** The path that sends its blocks to the present process. */
  #played: Vst3Path | undefined;
  /** One step at a time, each on the state that it finds. */
  readonly #step = inTurn();

  constructor(id: string, bridge: Vst3Bridge, around: Surroundings) {
    this.#id = id;
    this.#bridge = bridge;
    this.#around = around;
  }

  get isNeeded(): boolean {
    return this.path !== undefined || this.editors > 0;
  }

  /** After the stored list or the need has changed. Never fails: a chain that can't run is dry, and stays stored. */
  follow({ retry = false } = {}): Promise<void> {
    return this.#step(async () => {
      if (retry) this.#refused = undefined;
      // What was turned would end with the process.
      if (!this.isNeeded || this.loaded?.sampleRate !== this.#sampleRate()) await this.#capture().catch(() => {});
      const list = this.#around.stored();
      if (list.length === 0 || !this.isNeeded) return this.#unload('');
      if (list === this.#refused) return;
      try {
        const isDead = retry && this.trouble !== '';
        if (isDead || !(await this.#catchUp(list))) await this.#load(list);
        await this.#play();
      } catch (problem) {
        await this.#unload(sentenceOf(problem, 'The plugins could not be loaded'));
        this.#refused = list;
      }
    });
  }

  /** A new process for the list, which is stored only then. When that fails, the last one plays on. */
  configure(list: Vst3Chain, store: (list: Vst3Chain) => void): Promise<void> {
    return this.#step(async () => {
      if (list.length === 0 || !this.isNeeded) return store(list);
      const loaded = await this.#load(list);
      // Stored with its first settings, so that finding them later is no step to undo.
      loaded.list = await this.#askState().catch(() => list);
      store(loaded.list);
      await this.#play();
    });
  }

  /** Stores what has been turned in the plug-ins. Those that have died have nothing to give: what is stored stands. */
  capture(): Promise<void> {
    return this.#step(() => this.#capture());
  }

  #sampleRate(): number {
    return this.path?.output.context.sampleRate ?? this.loaded?.sampleRate ?? EDITING_RATE;
  }

  /** Whether the process that runs will do. A bypass needs no new one. */
  async #catchUp(list: Vst3Chain): Promise<boolean> {
    const { loaded } = this;
    if (loaded?.sampleRate !== this.#sampleRate()) return false;
    if (!sameContent(withoutBypass(loaded.list), withoutBypass(list))) return false;
    for (const [index, { bypass: value = false }] of list.entries()) {
      if (value === (loaded.list[index]?.bypass ?? false)) continue;
      // Where the process has died, the next one gets the flag from the list.
      await this.#bridge({ op: 'bypass', chain: this.#id, index, value }).catch((problem) => this.#fail(problem));
    }
    loaded.list = list;
    return true;
  }

  async #load(list: Vst3Chain): Promise<Loaded> {
    const sampleRate = this.#sampleRate();
    const { latency = 0 } = await this.#bridge({ op: 'load', chain: this.#id, plugins: list, sampleRate });
    this.loaded = { list, sampleRate, latency };
    this.#refused = undefined;
    this.#played = undefined;
    this.trouble = '';
    return this.loaded;
  }

  async #play(): Promise<void> {
    const { path, loaded } = this;
    if (path && loaded && path !== this.#played) {
      await loadWorklet(path.output.context, 'vst3');
      if (path !== this.path) return;
      this.#played = path;
      const player = {
        connect: (port: MessagePort) => this.#bridge({ op: 'connect', chain: this.#id, port }),
        onFailure: (problem: unknown) => this.#fail(problem),
        onLate: this.#around.onLate,
      };
      path.run(player, loaded.latency);
    }
    this.#around.onChange();
  }

  async #unload(trouble: string): Promise<void> {
    const wasLoaded = this.loaded !== undefined;
    if (!wasLoaded && trouble === this.trouble) return;
    this.path?.pass();
    this.loaded = undefined;
    this.#refused = undefined;
    this.trouble = trouble;
    this.#around.onChange();
    if (wasLoaded) await this.#bridge({ op: 'close', chain: this.#id }).catch(() => {});
  }

  async #capture(): Promise<void> {
    const { loaded } = this;
    // An undo or a project may have put another list there, also while the host was asked.
    const isCurrent = () => sameContent(loaded?.list, this.#around.stored());
    if (!loaded || !isCurrent()) return;
    const list = await this.#askState().catch((problem) => {
      // Without sound nothing has told of it yet.
      if (refusalCodeOf(problem) === 'plugins-stopped' || endsWithHost(problem)) this.#fail(problem);
      if (!this.trouble) throw problem;
    });
    if (!list || !isCurrent()) return;
    loaded.list = list;
    this.#around.store(list);
  }

  async #askState(): Promise<Vst3Chain> {
    const list = await this.#bridge({ op: 'state', chain: this.#id });
    refuseUnless(Boolean(list), 'VST3 state unavailable');
    validateVst3Chains({ [this.#id]: list });
    return list;
  }

  #fail(problem: unknown): void {
    const isReturning = endsWithHost(problem);
    this.trouble ||= isReturning ? RETURNING : sentenceOf(problem, 'The plugins have stopped');
    this.#around.onChange();
    if (isReturning) void this.#comeBack();
  }

  /** The plug-ins aren't to blame: the next host starts them with their stored settings. */
  async #comeBack(): Promise<void> {
    const { loaded } = this;
    const isWaiting = (): boolean => this.isNeeded && this.loaded === loaded;
    const isHostThere = () => this.#bridge({ op: 'status' }).then(Boolean, () => false);
    await until({ restMs: LOOK_MS }, () => !isWaiting() || isHostThere());
    if (isWaiting()) await this.follow({ retry: true });
  }
}
