import { refuseUnless } from '../../../shared/refusal.ts';
import type { Vst3Bridge, Vst3PluginInfo } from '../../../shared/vst3-request.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';

/** Absent in a plain browser. */
export const vst3Bridge = ({ bridge }: Pick<Services, 'bridge'>): Vst3Bridge | undefined => bridge?.vst3;

/** The plug-ins that are installed on this computer, effects and instruments. */
export class Vst3Library implements Engine {
  readonly catalog = new Signal<readonly Vst3PluginInfo[]>([]);
  /** What the last look has left out, or why it failed. */
  readonly status = new Status();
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
    const { bridge } = this;
    if (!bridge) return;
    await this.status.attempt(async (say) => {
      say('Checking plugins…');
      this.catalog.set((await bridge({ op: 'status' })).plugins);
      const { plugins, errors } = await bridge({ op: 'scan', retry });
      this.catalog.set(plugins);
      refuseUnless(errors.length === 0, `${errors.length} plugins skipped after a previous failure`);
    }, 'The plugins could not be checked');
  }

  close(): void {}
}

export const vst3Library: EngineMaker<Vst3Library> = (_, services) => new Vst3Library(vst3Bridge(services));
