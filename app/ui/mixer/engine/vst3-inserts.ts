import { readAs } from '../../../shared/check.ts';
import { isVst3Chains } from '../../../shared/vst3-chains.ts';
import { vst3Library } from '../../effects/engine/vst3-library.ts';
import { Vst3Rack } from '../../effects/engine/vst3-rack.ts';
import type { EngineMaker } from '../../shell/engines.ts';
import { storedValue } from '../../shell/stored.ts';
import { stripName } from '../model/mixer-state.ts';
import { setPlugins } from '../operations/inserts.ts';

/** The plug-ins of the mixer's strips, buses and master. */
export const vst3Rack: EngineMaker<Vst3Rack> = (shell, _, engines) =>
  new Vst3Rack(engines.get(vst3Library), {
    get: () => shell.state.mixer.plugins,
    subscribe: (listener) => shell.watch((state) => state.mixer.plugins, listener),
    set: (stripId, chain) => shell.run(setPlugins, stripId, chain),
    warn: (stripId, sentence) => shell.say(`${stripName(shell.state.mixer, stripId)}: ${sentence}`),
  });

/** With all that has been turned in them: a project that is saved after a restart has them too. */
export const pluginsRow = storedValue({
  field: 'mixer.plugins',
  key: 'corvellan-vst3-v1',
  scope: 'encoded account',
  select: ({ mixer }) => mixer.plugins,
  apply(state, stored) {
    const plugins = readAs(isVst3Chains, stored);
    return plugins && { ...state, mixer: { ...state.mixer, plugins } };
  },
});
