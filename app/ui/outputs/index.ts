import { isListOf, isText } from '../../shared/check.ts';
import type { Area } from '../shell/area.ts';
import { projectValue } from '../shell/project-data.ts';
import { storedValue } from '../shell/stored.ts';
import { publishProgram } from './engine/publisher.ts';
import { isOutputChannel, loadOutputChannels } from './model/channels.ts';

const isChannels = isListOf(isOutputChannel);

/** Everything that shows Program elsewhere: windows, screens, receivers and the stream. */
export const outputs: Area = {
  name: 'outputs',
  stored: [
    storedValue({
      key: 'corvellan-halvane-output-channels',
      scope: 'computer',
      select: (state) => state.outputs.channels,
      apply: (state, stored) =>
        isChannels(stored)
          ? { ...state, outputs: { ...state.outputs, channels: loadOutputChannels(stored) } }
          : undefined,
    }),
  ],
  settings: [
    projectValue('outputs', 'programDisplayId', isText, 'programDisplayId'),
    projectValue('outputs', 'channels', isChannels, 'outputChannels', 'keep'),
  ],
  start: publishProgram,
};
