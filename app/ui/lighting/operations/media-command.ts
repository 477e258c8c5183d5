import { seekPlayhead, setPlayback } from '../../compositor/operations/playhead.ts';
import type { Operation } from '../../shell/operation.ts';
import type { MmcCompositionCommand } from '../model/timecode/mmc.ts';

const verbs = { play: 'started', pause: 'paused', stop: 'stopped' };

/** Machine control moves the composition's transport, and nothing else. Its stop stays where it is, as a tape does. */
export const mediaCommand: Operation<[command: MmcCompositionCommand]> = (state, moment, command) =>
  command.type === 'locate'
    ? {
        ...seekPlayhead(state, moment, command.position),
        say: `MMC located composition to ${command.position.toFixed(3)}s`,
      }
    : {
        ...setPlayback(state, moment, command.type === 'play'),
        say: `MMC ${verbs[command.type]} composition playback`,
      };
