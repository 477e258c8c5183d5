import { isFlag, isOptional, isRecordOf } from '../../../shared/check.ts';
import { isVst3Chains, type Vst3Chains } from '../../../shared/vst3-chains.ts';
import type { BuiltinInsertState } from '../../effects/model/builtin-insert.ts';
import { defaultMixerLayout } from './default-layout.ts';
import { isRouting } from './routing.ts';
import { type KeptRouting, keptRouting } from './stored-routing.ts';

/** Plug-ins, by strip, and where the strips go. */
export type PluginsAndRouting = KeptRouting & { readonly plugins: Vst3Chains };

export const isPluginsAndRouting = isRecordOf<PluginsAndRouting>({
  plugins: isVst3Chains,
  routing: isRouting,
  ownInputs: isOptional(isFlag),
});

/** Those of a new project's mixer. */
export const newProjectInserts = (newId: () => string): BuiltinInsertState => ({
  chains: defaultMixerLayout(newId).chains,
  eqBypass: {},
});
export const newProjectRouting = (newId: () => string): PluginsAndRouting => ({
  plugins: {},
  ...keptRouting(defaultMixerLayout(newId).routing),
});
