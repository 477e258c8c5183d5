import { toggleBlackout, toggleGraphicsCleared } from '../program/operations/overrides.ts';
import { takeSelected } from '../program/operations/take.ts';
import { selectedCue } from '../queue/model/playlists.ts';
import { sectionShortcut } from '../queue/model/song-sections.ts';
import { pageLyrics } from '../queue/operations/lyrics.ts';
import { stepCue } from '../queue/operations/select-cue.ts';
import { shortcutKeyName } from '../shell/model/key-name.ts';
import type { Shell } from '../shell/shell.ts';
import { goToSection } from './operations/go-to-section.ts';

/** Through a song page by page, and otherwise from cue to cue. */
const step = (direction: 1 | -1) => (shell: Shell) =>
  selectedCue(shell.state.queue).type === 'song'
    ? shell.run(pageLyrics, direction, 'selected')
    : shell.run(stepCue, direction);

/** The words on Program; while no song is there, those in Preview. */
const page = (direction: 1 | -1) => (shell: Shell) =>
  shell.run(pageLyrics, direction, shell.state.program.liveCue.type === 'song' ? 'live' : 'selected');

const keys: Readonly<Record<string, (shell: Shell) => void>> = {
  Enter: (shell) => shell.run(takeSelected),
  ArrowRight: step(1),
  ArrowLeft: step(-1),
  ArrowDown: (shell) => shell.run(stepCue, 1),
  ArrowUp: (shell) => shell.run(stepCue, -1),
  PageDown: page(1),
  PageUp: page(-1),
  B: (shell) => shell.run(toggleBlackout),
  C: (shell) => shell.run(toggleGraphicsCleared),
};

export function liveKeys(press: KeyboardEvent): ((shell: Shell) => void) | undefined {
  const section = sectionShortcut(press);
  if (section) return (shell) => shell.run(goToSection, section.label, section.occurrence);
  const name = shortcutKeyName(press);
  // A key that is held down must not flash the audience's picture.
  return press.repeat && (name === 'B' || name === 'C') ? () => {} : keys[name];
}
