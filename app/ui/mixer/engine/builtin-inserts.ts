/*
 * Ties the effect chains in the mixer's state to the rack that plays them, to a stored row and to
 * a section of the snapshot. The chains live in the state alone: the rack reads and watches them
 * there and writes back through a command, and a restore runs a command as well. The row and the
 * section both carry chains and EQ bypasses as one pair.
 */
import { readAs } from '../../../shared/check.ts';
import { remembered } from '../../../shared/keep.ts';
import { BuiltinRack } from '../../effects/engine/builtin-rack.ts';
import {
  type BuiltinInsertState,
  isBuiltinInsertState,
  validateBuiltinInsertState,
} from '../../effects/model/builtin-insert.ts';
import { currentMoment } from '../../shell/engine/moment.ts';
import type { SnapshotParticipant } from '../../shell/engine/snapshot-registry.ts';
import type { EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { storedValue } from '../../shell/stored.ts';
import { newProjectInserts } from '../model/sections.ts';
import { setChain } from '../operations/inserts.ts';
import { recallDesk } from '../operations/recall.ts';

/** The effects of the mixer's strips, buses and master. */
export const builtinRack: EngineMaker<BuiltinRack> = (shell) =>
  new BuiltinRack({
    get: () => shell.state.mixer.chains,
    subscribe: (listener) => shell.watch((state) => state.mixer.chains, listener),
    set: (stripId, chain) => shell.run(setChain, stripId, chain),
  });

const together = remembered(
  (chains: BuiltinInsertState['chains'], eqBypass: BuiltinInsertState['eqBypass']): BuiltinInsertState => ({
    chains,
    eqBypass,
  }),
);

export const insertsRow = storedValue({
  field: 'mixer.chains',
  key: 'corvellan-builtin-v1',
  scope: 'encoded account',
  select: ({ mixer }) => together(mixer.chains, mixer.eqBypass),
  apply(state, stored) {
    const { chains, eqBypass } = readAs(isBuiltinInsertState, stored) ?? {};
    // Without a readable pair the answer is falsy and no new state is built. Otherwise these two
    // fields are replaced together, and the rest of the mixer is carried over.
    return chains && eqBypass && { ...state, mixer: { ...state.mixer, chains, eqBypass } };
  },
});

export const insertsSection = (shell: Shell): SnapshotParticipant<BuiltinInsertState> => ({
  renew: isBuiltinInsertState.renew,
  phase: 1,
  optional: true,
  capture: () => together(shell.state.mixer.chains, shell.state.mixer.eqBypass),
  validate: validateBuiltinInsertState,
  blank: () => newProjectInserts(currentMoment().newId),
  // The two fields are picked out by name, so nothing else in the restored object reaches the
  // command.
  restore: ({ chains, eqBypass }) => void shell.run(recallDesk, { chains, eqBypass }),
});
