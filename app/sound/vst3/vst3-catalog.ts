import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import { isOneOf } from '../../shared/check.ts';
import { asRecord, isRecord } from '../../shared/record.ts';
import { refuseUnless } from '../../shared/refusal.ts';
import { isVst3Insert } from '../../shared/vst3-chains.ts';
import type { Vst3PluginInfo, Vst3SkippedPlugin } from '../../shared/vst3-request.ts';
import { MOST_MODULES, moduleFingerprint } from './vst3-modules.ts';

const statuses = ['ready', 'failed', 'scanning'] as const;

type VstCatalogRecord = {
  readonly status: (typeof statuses)[number];
  readonly plugins: readonly Vst3PluginInfo[];
  readonly fingerprint?: string;
  /** Scanned by a version that knows instruments. */
  readonly instrumentScan?: 1;
  readonly error?: string;
};

/** What a probe answers when the program ends while it runs: the module isn't to blame. */
export const CANCELLED = Symbol('cancelled');

const areClassesOf = (path: string, plugins: unknown): plugins is readonly Vst3PluginInfo[] =>
  Array.isArray(plugins) && plugins.every((plugin) => isVst3Insert(plugin) && plugin.path === path);

function isRecordFor(path: string, stored: unknown): stored is VstCatalogRecord {
  const { status, plugins, error, instrumentScan } = asRecord(stored);
  const mayBeInstrument = status === 'failed' && error === 'No usable VST3 effects found' && instrumentScan !== 1;
  return isOneOf(statuses)(status) && areClassesOf(path, plugins) && !mayBeInstrument;
}

function readRecords(file: string): Map<string, VstCatalogRecord> {
  const found = new Map<string, VstCatalogRecord>();
  try {
    const { version, records } = asRecord(JSON.parse(readFileSync(file, 'utf8')));
    if (version !== 1 || !isRecord(records) || Object.keys(records).length > MOST_MODULES) return found;
    for (const [path, record] of Object.entries(records)) {
      if (!isRecordFor(path, record)) continue;
      const interrupted = { ...record, status: 'failed', error: 'Previous scan was interrupted' } as const;
      found.set(path, record.status === 'scanning' ? interrupted : record);
    }
  } catch {
    // The next scan makes it anew.
  }
  return found;
}

/** What is known of each installed module, from one start to the next: its classes, or why it is left alone. */
export class VstCatalog {
  readonly #file: string;
  readonly #records: Map<string, VstCatalogRecord>;

  constructor(file: string) {
    this.#file = file;
    this.#records = readRecords(file);
  }

  plugins(): readonly Vst3PluginInfo[] {
    return [...this.#records.values()].flatMap(({ status, plugins }) => (status === 'ready' ? plugins : []));
  }

  skipped(): readonly Vst3SkippedPlugin[] {
    return [...this.#records]
      .filter(([path]) => this.hasFailed(path))
      .map(([path, { error }]) => ({ path, name: basename(path), error: error || 'Previously failed' }));
  }

  hasFailed(path: string): boolean {
    return this.#records.get(path)?.status === 'failed';
  }

  fail(path: string, problem: unknown): void {
    const error = (problem instanceof Error ? problem.message : String(problem)).slice(0, 500);
    this.#note(path, { status: 'failed', instrumentScan: 1, plugins: [], error });
  }

  /** Probes only a module that is new or has changed, and one that has failed only with `retry`. */
  async scan(path: string, probe: () => Promise<unknown>, retry: boolean): Promise<void> {
    if (this.hasFailed(path) && !retry) return;
    try {
      const fingerprint = await moduleFingerprint(path);
      const known = this.#records.get(path);
      if (known?.status === 'ready' && known.fingerprint === fingerprint && known.instrumentScan === 1) return;
      // Written first: a module that takes the whole computer down isn't tried again at the next start.
      this.#note(path, { status: 'scanning', fingerprint, plugins: [] });
      const plugins = await probe();
      if (plugins === CANCELLED) return this.#note(path, undefined);
      refuseUnless(areClassesOf(path, plugins) && plugins.length > 0, 'No usable VST3 plugins found');
      this.#note(path, { status: 'ready', fingerprint, plugins, instrumentScan: 1 });
    } catch (problem) {
      this.fail(path, problem);
    }
  }

  /** Those that have failed stay listed. */
  forgetUninstalled(installed: readonly string[]): void {
    const present = new Set(installed);
    for (const path of this.#records.keys())
      if (!present.has(path) && !this.hasFailed(path)) this.#records.delete(path);
    this.#save();
  }

  #note(path: string, record: VstCatalogRecord | undefined): void {
    if (record) this.#records.set(path, record);
    else this.#records.delete(path);
    this.#save();
  }

  #save(): void {
    try {
      mkdirSync(dirname(this.#file), { recursive: true });
      writeFileSync(`${this.#file}.tmp`, JSON.stringify({ version: 1, records: Object.fromEntries(this.#records) }));
      renameSync(`${this.#file}.tmp`, this.#file);
    } catch (problem) {
      // A full disk takes no plug-in away.
      console.error('The plug-in catalogue could not be saved:', problem);
    }
  }
}
