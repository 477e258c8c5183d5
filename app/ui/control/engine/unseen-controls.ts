import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { MidiControlTarget } from './midi-control-target.ts';

/** What a control on screen does, for a controller: it does the same whether or not its view is in front. */
export type UnseenControl = Pick<MidiControlTarget, 'label' | 'kind' | 'enabled' | 'apply'>;

type Finder = (id: string) => UnseenControl | undefined;

/** Engines that need no view name their controls here, by the ids under which those were taught. */
export class UnseenControls implements Engine {
  readonly #finders = new Set<Finder>();

  add(finder: Finder): () => void {
    this.#finders.add(finder);
    return () => void this.#finders.delete(finder);
  }

  find(id: string): UnseenControl | undefined {
    for (const find of this.#finders) {
      const control = find(id);
      if (control) return control;
    }
    return undefined;
  }

  close(): void {}
}

export const unseenControls: EngineMaker<UnseenControls> = () => new UnseenControls();
