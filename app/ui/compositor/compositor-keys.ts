import { shortcutKeyName } from '../shell/model/key-name.ts';
import type { Shell } from '../shell/shell.ts';
import { jumpPlayhead, nudgePlayhead, togglePlayback } from './operations/playhead.ts';

const keys: Readonly<Record<string, (shell: Shell) => void>> = {
  Space(shell) {
    shell.run(togglePlayback);
    shell.say('Keyboard toggled composition playback');
  },
  J: (shell) => shell.run(nudgePlayhead, -1),
  L: (shell) => shell.run(nudgePlayhead, 1),
  Home: (shell) => shell.run(jumpPlayhead, 'start'),
  End: (shell) => shell.run(jumpPlayhead, 'end'),
};

export function compositorKeys(press: KeyboardEvent): ((shell: Shell) => void) | undefined {
  const name = shortcutKeyName(press);
  return press.repeat && name === 'Space' ? () => {} : keys[name];
}
