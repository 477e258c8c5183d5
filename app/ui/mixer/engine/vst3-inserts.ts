import { vst3Library } from '../../effects/engine/vst3-library.ts';
import { Vst3Rack } from '../../effects/engine/vst3-rack.ts';
import type { EngineMaker } from '../../shell/engines.ts';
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
