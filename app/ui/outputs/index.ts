import { isListOf } from '../../shared/check.ts';
import type { Area } from '../shell/area.ts';
import { storedValue } from '../shell/stored.ts';
import { publishProgram } from './engine/publisher.ts';
import { CHANNELS_KEY, isOutputChannel, loadOutputChannels } from './model/channels.ts';

const isChannels = isListOf(isOutputChannel);

/** Everything that shows Program elsewhere: windows, screens, receivers and the stream. */
export const outputs: Area = {
  name: 'outputs',
  stored: [
    storedValue({
      key: CHANNELS_KEY,
      scope: 'computer',
      select: (state) => state.outputs.channels,
      apply: (state, stored) =>
        isChannels(stored)
          ? { ...state, outputs: { ...state.outputs, channels: loadOutputChannels(stored) } }
          : undefined,
    }),
  ],
  start: publishProgram,
};
