import type { Vst3Bridge, Vst3PluginInfo } from '../../../shared/vst3-request.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import { Signal } from '../../shell/signal.ts';

/** Absent in a plain browser. */
export const vst3Bridge = ({ bridge }: Pick<Services, 'bridge'>): Vst3Bridge | undefined => bridge?.vst3;

/** The plug-ins that are installed on this computer, effects and instruments. */
export class Vst3Library implements Engine {
  readonly catalog = new Signal<readonly Vst3PluginInfo[]>([]);
  /** What the last look has left out, or why it failed. */
  readonly message = new Signal('');
  readonly bridge: Vst3Bridge | undefined;
  #initialization: Promise<void> | undefined;

  constructor(bridge: Vst3Bridge | undefined) {
    this.bridge = bridge;
  }

  /** For whoever shows the catalogue. Only the first call looks. */
  initializeCatalog(): Promise<void> {
    this.#initialization ??= this.refreshCatalog();
    return this.#initialization;
  }

  /** What was known last shows at once. `retry` gives the modules that have failed another chance. Never fails. */
  async refreshCatalog(retry = false): Promise<void> {
    if (!this.bridge) return;
    try {
      this.catalog.set((await this.bridge({ op: 'status' })).plugins);
      const { plugins, errors } = await this.bridge({ op: 'scan', retry });
      this.catalog.set(plugins);
      this.message.set(errors.length > 0 ? `${errors.length} plugins skipped after a previous failure` : '');
    } catch (problem) {
      this.message.set(sentenceOf(problem, 'The plugins could not be checked'));
    }
  }

  close(): void {}
}

export const vst3Library: EngineMaker<Vst3Library> = (_, services) => new Vst3Library(vst3Bridge(services));
