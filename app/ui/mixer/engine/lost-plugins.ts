import { isWholeWithin } from '../../../shared/check.ts';
import { MOST_PLUGINS } from '../../../shared/vst3-chains.ts';
import { troublesIn } from '../../shell/engine/troubles.ts';
import { storedValue } from '../../shell/stored.ts';
import { counted } from '../model/devices.ts';

const isCount = isWholeWithin(0, 2048 * MOST_PLUGINS);

/** Plug-ins are kept in projects alone. Between two starts, only their number lasts. */
export const lostPluginsRow = storedValue({
  field: 'mixer.lostPlugins',
  key: 'corvellan-vst3-in-use',
  scope: 'account',
  select: ({ mixer }) => Object.values(mixer.plugins).flat().length || mixer.lostPlugins,
  apply: (state, stored) =>
    isCount(stored) ? { ...state, mixer: { ...state.mixer, lostPlugins: stored } } : undefined,
});

export const tellOfLostPlugins = troublesIn('plug-ins', ({ mixer: { lostPlugins } }) =>
  lostPlugins > 0
    ? [{ sentence: `Open the project to bring back ${counted(lostPlugins, 'plug-in')}`, tone: 'warn' }]
    : [],
);
