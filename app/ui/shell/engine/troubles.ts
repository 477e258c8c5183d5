import { keep } from '../../../shared/keep.ts';
import type { State } from '../../state.ts';
import type { Area } from '../area.ts';
import type { Engine, EngineMaker } from '../engines.ts';
import type { Trouble } from '../model/trouble.ts';
import { Signal } from '../signal.ts';

/** What is broken now. The line at the foot of every workspace names it until whoever told of it takes it back. */
export class Troubles implements Engine {
  /** The red ones first, and else in the order in which they came. */
  readonly standing = new Signal<readonly Trouble[]>([]);
  readonly #told = new Map<string, readonly Trouble[]>();

  /** All that is wrong with it now, in place of what was. None: it is well again. */
  readonly tell = (what: string, troubles: readonly Trouble[]): void => {
    if (troubles.length > 0) this.#told.set(what, troubles);
    else this.#told.delete(what);
    const all = [...this.#told.values()].flat();
    // Two channels may have the same name: what reads the same is told once.
    const different = [...new Map(all.map((one) => [one.sentence, one])).values()];
    const thatAre = (tone: Trouble['tone']) => different.filter((one) => one.tone === tone);
    this.standing.set(keep(this.standing.get(), [...thatAre('error'), ...thatAre('warn')]));
  };

  close(): void {}
}

export const troubles: EngineMaker<Troubles> = () => new Troubles();

/** For an area's `start`: what the production's state alone shows to be wrong. `find` runs at every change. */
export const troublesIn =
  (what: string, find: (state: State) => readonly Trouble[]): NonNullable<Area['start']> =>
  (shell, _, engines) => {
    const { tell } = engines.get(troubles);
    tell(what, find(shell.state));
    return shell.watch(find, (found) => tell(what, found));
  };
