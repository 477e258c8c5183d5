/*
 * Runs chains of VST3 plug-ins, each chain in a worker process, and keeps a catalogue of which
 * modules may be loaded. A request is either answered from the catalogue, changes which chains
 * exist, or is passed to the worker of a loaded chain. Loading checks each plug-in against the
 * catalogue, starts a new worker and swaps it in only if no later load or close has come
 * meanwhile. Failures that count against a chain mark its modules in the catalogue, which keeps
 * them from loading until a scan with `retry` succeeds.
 */
import { realpath } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { refuseServerPath } from '../../files/server-path.ts';
import { isIntact } from '../../runtime/integrity.ts';
import { isListOf, isNumber, isTextUpTo, isWithin } from '../../shared/check.ts';
import type { Loose } from '../../shared/record.ts';
import { Refusal, refuseUnless } from '../../shared/refusal.ts';
import { isVst3Insert, isVst3State, MOST_PLUGINS, type Vst3Insert } from '../../shared/vst3-chains.ts';
import type { Vst3HostStatus, Vst3ScanResult } from '../../shared/vst3-request.ts';
import { CANCELLED, VstCatalog } from './vst3-catalog.ts';
import { checkedAction, checkedBlock } from './vst3-checks.ts';
import { findModules, isModuleName } from './vst3-modules.ts';
import { Overloaded, Worker } from './vst3-worker.ts';

const HELPER = 'vst3/corvellan-vst3-host.exe';
const SCAN_MS = 10_000;
const LOAD_MS = 15_000;

export type Vst3Options = {
  /** The runtime folder. */
  readonly integrityRoot: string;
  readonly catalogFile: string;
  /** Plug-ins are taken from these folders, and from no other. */
  readonly roots: readonly string[];
  /** How long a block may take. */
  readonly blockMs: number;
  readonly workerFactory?: (exe: string) => Worker;
};

type Chain = { readonly worker: Worker; readonly plugins: readonly Vst3Insert[] };

/** Its editors go first: a key that such a window still took would end with the process. */
function retire({ worker, plugins }: Chain): void {
  for (const index of plugins.keys()) worker.call('editor-dock', { index, hide: true }).catch(() => {});
  worker.retire();
}

/** Runs VST3 plug-ins in processes of their own: one that crashes or hangs takes only its chain along. */
export class Vst3Manager {
  readonly #options: Vst3Options;
  readonly #cache: VstCatalog;
  readonly #chains = new Map<string, Chain>();
  /** The load that each chain waits for. One that is no longer here installs nothing. */
  readonly #newestLoads = new Map<string, object>();
  #scanning: Promise<Vst3ScanResult> | undefined;
  #scanWorker: Worker | undefined;
  /**
   * Never reset. It stops further probes and keeps a load that is still under way from installing
   * its chain.
   */
  #closed = false;

  constructor(options: Vst3Options) {
    this.#options = options;
    this.#cache = new VstCatalog(options.catalogFile);
  }

  available(): Promise<boolean> {
    return isIntact(this.#options.integrityRoot, HELPER);
  }

  /** Whoever asks while one runs gets its answer. */
  scan(retry = false): Promise<Vst3ScanResult> {
    // A `retry` asked for during a plain scan is therefore not carried out. Clearing the field
    // even after a failure lets the next call start a new scan.
    this.#scanning ??= this.#scanAll(retry).finally(() => {
      this.#scanning = undefined;
    });
    return this.#scanning;
  }

  async request(request: Loose): Promise<unknown> {
    const { op, chain: id } = request;
    refuseUnless(typeof op === 'string', 'Invalid VST3 request');
    if (op === 'status') return this.#status();
    if (op === 'scan') return this.scan(request.retry === true);
    refuseUnless(isTextUpTo(120)(id), 'Invalid chain');
    if (op === 'close') return this.#closeChain(id);
    if (op === 'load') return this.#load(id, request);

    const chain = this.#chains.get(id);
    // Hiding an editor succeeds when its chain is already gone, as there is nothing left to hide.
    if (!chain && op === 'editor-dock' && request.hide === true) return true;
    refuseUnless(chain !== undefined, 'Plugin chain unavailable; audio bypassed', 'plugins-gone');
    if (op === 'state') return chain.worker.call(op);
    if (op === 'process') return this.#process(id, chain, request);
    return chain.worker.call(op, checkedAction(request)).catch((problem: Error) => {
      // An error alone isn't held against the chain: its process must have ended, or the message
      // must speak of a licence, in either spelling. An action that `checkedAction` refuses throws
      // before this handler is attached, so it marks nothing.
      const isToBlame = op !== 'editor-dock' && (chain.worker.closed || /licen[cs]e/i.test(problem.message));
      if (isToBlame && this.#chains.get(id) === chain) this.#quarantine(chain.plugins, problem);
      throw problem;
    });
  }

  /** The page that ran them is gone. */
  closeChains(): void {
    // A first load has no entry in `#chains` yet, so the loop below would miss it. Without its
    // token it ends as superseded.
    this.#newestLoads.clear();
    for (const id of this.#chains.keys()) this.#closeChain(id);
  }

  async close(): Promise<void> {
    // Set before the worker is closed, so that the probe which fails by it sees the flag and
    // answers `CANCELLED`.
    this.#closed = true;
    this.#scanWorker?.close();
    this.closeChains();
    // It notes that its module wasn't to blame.
    await this.#scanning?.catch(() => {});
  }

  #catalog(): Vst3ScanResult {
    return { plugins: this.#cache.plugins(), errors: this.#cache.skipped() };
  }

  async #status(): Promise<Vst3HostStatus> {
    return { available: await this.available(), ...this.#catalog(), scanning: this.#scanning !== undefined };
  }

  #newWorker(): Worker {
    const { integrityRoot, workerFactory = (exe) => new Worker(exe) } = this.#options;
    return workerFactory(join(integrityRoot, HELPER));
  }

  async #scanAll(retry: boolean): Promise<Vst3ScanResult> {
    refuseUnless(await this.available(), 'VST3 native host is not included in this desktop build');
    const modules = await findModules(this.#options.roots);
    // One module after another, so at most one probe runs at a time.
    for (const path of modules) if (!this.#closed) await this.#cache.scan(path, () => this.#probe(path), retry);
    this.#cache.forgetUninstalled(modules);
    return this.#catalog();
  }

  async #probe(path: string): Promise<unknown> {
    // The program may have begun to close while the module's fingerprint was taken.
    if (this.#closed) return CANCELLED;
    const worker = this.#newWorker();
    this.#scanWorker = worker;
    try {
      return await worker.call('scan', { path }, SCAN_MS);
    } catch (problem) {
      if (this.#closed) return CANCELLED;
      throw problem;
    } finally {
      worker.close();
    }
  }

  /** A project file may name any library of the computer: only what a scan has found is loaded. */
  async #ensurePlugin({ path, classId }: Vst3Insert): Promise<void> {
    // Comes before `realpath`, which would already access the path.
    refuseServerPath(path);
    const real = await realpath(path).catch(() => undefined);
    refuseUnless(real !== undefined, 'Saved VST3 plugin is no longer installed');
    // Roots are resolved too, since a root that is itself a link would never match a resolved
    // path. One that can't be resolved is compared as written.
    const roots = await Promise.all(this.#options.roots.map((root) => realpath(root).catch(() => root)));
    refuseUnless(
      isModuleName(real) && roots.some((root) => real.startsWith(root + sep)),
      'VST3 plugin must be installed in a standard VST3 folder',
    );
    refuseUnless(
      !this.#cache.hasFailed(path),
      'VST3 effect skipped after a previous failure; use Retry skipped effects after resolving the problem',
    );
    // A function, because the scan below may change the answer.
    const isListed = () => this.#cache.plugins().some((one) => one.path === path && one.classId === classId);
    if (!isListed()) await this.scan();
    refuseUnless(isListed(), 'Saved VST3 effect class is unavailable or skipped');
  }

  /** The chain's last process plays on until the new one is ready, and stays if that fails. */
  async #load(id: string, { plugins, sampleRate }: Loose): Promise<unknown> {
    const isChain = isListOf(isVst3Insert)(plugins) && plugins.length <= MOST_PLUGINS;
    refuseUnless(isChain && isWithin(22_050, 192_000)(sampleRate), 'Invalid plugin chain');
    // An empty object equals only itself, so it serves as this load's token. It is stored before
    // the first `await`: the latest request wins, whichever finishes first.
    const own = {};
    this.#newestLoads.set(id, own);
    refuseUnless(await this.available(), 'Native VST3 runtime integrity check failed');
    // A refusal in this loop comes before the `try`, so it marks no plug-in as failed and leaves
    // the chain's last process playing.
    for (const insert of plugins) {
      await this.#ensurePlugin(insert);
      refuseUnless(isVst3State(insert.state ?? {}), 'Plugin state too large');
    }

    const worker = this.#newWorker();
    const isNewest = () => this.#newestLoads.get(id) === own && !this.#closed;
    try {
      const result = await worker.call('load', { plugins, sampleRate }, LOAD_MS);
      // From here to the new entry nothing is awaited, so no other request can come between the
      // check and the swap.
      refuseUnless(isNewest(), 'Plugin load superseded');
      const last = this.#chains.get(id);
      if (last) retire(last);
      // The state, which may be large, isn't kept: later steps need only the paths, the number of
      // plug-ins and whether the first is an instrument.
      this.#chains.set(id, { worker, plugins: plugins.map(({ state: _, ...insert }) => insert) });
      return result;
    } catch (problem) {
      worker.close();
      // A load that was overtaken or closed says nothing about its plug-ins.
      if (isNewest()) this.#quarantine(plugins, problem);
      throw problem;
    }
  }

  async #process(id: string, chain: Chain, request: Loose): Promise<Float32Array> {
    // Outside the `try`, so that a malformed request isn't blamed on the plug-ins.
    const block = checkedBlock(request, chain.plugins[0]?.instrument === true);
    try {
      const pcm = await chain.worker.call('process', block, this.#options.blockMs);
      // Inside the `try`, so a malformed answer counts as a failure of the chain.
      if (!isListOf(isNumber)(pcm)) throw new Refusal('Invalid audio block');
      return Float32Array.from(pcm);
    } catch (problem) {
      // Too many waiting blocks are no fault of the chain, and a chain already replaced or closed
      // is no longer judged.
      if (!(problem instanceof Overloaded) && this.#chains.get(id) === chain) this.#quarantine(chain.plugins, problem);
      throw problem;
    }
  }

  /**
   * Marks every module of the chain, whichever caused the problem. One that has failed already
   * keeps its first error.
   */
  #quarantine(plugins: readonly Vst3Insert[], problem: unknown): void {
    for (const { path } of plugins) if (!this.#cache.hasFailed(path)) this.#cache.fail(path, problem);
  }

  #closeChain(id: string): true {
    // Also makes a load still under way for this chain end as superseded.
    this.#newestLoads.delete(id);
    this.#chains.get(id)?.worker.close();
    this.#chains.delete(id);
    return true;
  }
}
