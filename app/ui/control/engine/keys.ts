/*
 * Finds what a key press does and returns it as a function, or undefined if the key has no use
 * here. Nothing runs during the search, so the caller knows whether the key is taken before it
 * acts. Song sections, taught keys and default keys each give the same kind of record, with a
 * status, a run and whether it may repeat, and the first match wins even if its command turns out
 * to be unavailable.
 */
import { jumpPlayhead, nudgePlayhead, togglePlayback } from '../../compositor/operations/playhead.ts';
import { scripture } from '../../library/engine/scripture.ts';
import { goToSection } from '../../live/operations/go-to-section.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { sectionShortcut } from '../../queue/model/song-sections.ts';
import { pageLyrics } from '../../queue/operations/lyrics.ts';
import { stepCue } from '../../queue/operations/select-cue.ts';
import type { Engines } from '../../shell/engines.ts';
import { type KeyPress, shortcutKeyName } from '../../shell/model/key-name.ts';
import type { Shell } from '../../shell/shell.ts';
import { defaultKeyName, defaultKeyShortcuts, type OwnKey } from '../model/default-keys.ts';
import { applyKeyCommand } from '../operations/apply-command.ts';
import { changeControl } from '../operations/change-control.ts';
import { cancelLearn, learnKey } from '../operations/learn.ts';
import { targetOf } from '../operations/targets.ts';
import { parameterMidiMapper } from './parameter-midi-mapper.ts';

export type Press = KeyPress & Pick<KeyboardEvent, 'code' | 'repeat'>;

const SECTION_KEY = 'Shift with a digit always jumps to a song section. Press another key';

/** What a key does now, and how the keyboard's status line tells it. */
type Key = { readonly status: string; readonly repeats?: boolean; run(): unknown };

/** A learn that waits comes first, then song sections, the keys that were taught, and those that work from the start. */
export function productionKeys(press: Press, shell: Shell, engines: Engines): (() => void) | undefined {
  const { learning, keyJustLearned } = shell.state.control;
  // Asked before the learn, so Escape can't be taught: it cancels instead.
  if (press.key === 'Escape') return wayOut(shell, engines);
  // Only a learn by key captures the press. While a MIDI learn waits, the keys go on working.
  if (learning?.by === 'key') {
    // It would be reported as learnt, and never run.
    if (sectionShortcut(press)) return () => shell.run(changeControl, { keyStatus: SECTION_KEY });
    // A repeat comes from a key that was already down, so it isn't taught. It still counts as
    // taken, which keeps it from running anything meanwhile.
    return () => press.repeat || shell.run(learnKey, learning.command, shortcutKeyName(press));
  }
  const key = sectionKey(press, shell) ?? learnedKey(press, shell) ?? defaultKey(defaultKeyName(press), shell, engines);
  if (!key) return undefined;
  return () => {
    // A held key runs again only if it is marked as repeating, and not even then right after a
    // learn: Arrow Down, just taught and still held, would otherwise step through the cues.
    if (press.repeat && (keyJustLearned || !key.repeats)) return;
    key.run();
    // Written after the run, so this key's status stands over one that the run may have set. It
    // also ends the pause after a learn.
    shell.run(changeControl, { keyStatus: key.status, keyJustLearned: false });
  };
}

/** Escape ends whichever learn waits. */
function wayOut(shell: Shell, engines: Engines): (() => void) | undefined {
  // The learn in the control state goes before that of the parameter mapper, so one press ends one
  // of them. With neither waiting, Escape isn't taken.
  if (shell.state.control.learning) return () => shell.run(cancelLearn);
  const mapper = engines.get(parameterMidiMapper);
  return mapper.learning.get() && (() => mapper.cancelLearn());
}

function commandKey(shell: Shell, command: string, status: string): Key {
  const target = targetOf(shell.state, command);
  // A key that was given to something else must not fall back to darkening the room.
  if (!target) return { status, run: () => shell.say(`${status} is not available`) };
  // Only a button target can repeat; one of another kind acts once for each press.
  return {
    status,
    repeats: target.kind === 'button' && target.repeats,
    run: () => shell.run(applyKeyCommand, command),
  };
}

function sectionKey(press: Press, shell: Shell): Key | undefined {
  const section = sectionShortcut(press);
  if (!section) return undefined;
  const { keys, label, occurrence } = section;
  // For Shift with 1 the label is Verse and the occurrence 1, which gives "Shift+1 -> Verse 1".
  return { status: `${keys} -> ${label} ${occurrence}`, run: () => shell.run(goToSection, label, occurrence) };
}

function learnedKey(press: Press, shell: Shell): Key | undefined {
  const name = shortcutKeyName(press);
  // If two bindings have the same key, the first in the list wins.
  const binding = shell.state.control.keyBindings.find(({ key }) => key === name);
  return binding && commandKey(shell, binding.command, binding.label);
}

/**
 * The status is optional here: a key may bring its own or leave it to the default list.
 */
type Doing = Omit<Key, 'status'> & Partial<Key>;

/** What the keys do that run no command. */
const ownKeys: Readonly<Record<OwnKey, (shell: Shell, engines: Engines) => Doing>> = {
  Space: (shell) => ({
    run() {
      shell.run(togglePlayback);
      shell.say('Keyboard toggled composition playback');
    },
  }),
  // J and L step on while held; Space, Home and End act once for each press.
  J: (shell) => ({ repeats: true, run: () => shell.run(nudgePlayhead, -1) }),
  L: (shell) => ({ repeats: true, run: () => shell.run(nudgePlayhead, 1) }),
  Home: (shell) => ({ run: () => shell.run(jumpPlayhead, 'start') }),
  End: (shell) => ({ run: () => shell.run(jumpPlayhead, 'end') }),
  ArrowRight: (shell, engines) => previewStep(1, shell, engines),
  ArrowLeft: (shell, engines) => previewStep(-1, shell, engines),
};

/**
 * Tests own properties only, so an inherited name such as toString doesn't pass.
 */
const isOwnKey = (name: string): name is OwnKey => Object.hasOwn(ownKeys, name);

function defaultKey(name: string, shell: Shell, engines: Engines): Key | undefined {
  const shortcut = defaultKeyShortcuts.find((one) => one.name === name);
  if (!shortcut) return undefined;
  const status = `${shortcut.key} -> ${shortcut.label}`;
  // A default key with a command takes the same road as a taught one, with the same rules for
  // repeats and for missing targets.
  if (shortcut.command) return commandKey(shell, shortcut.command, status);
  // The spread comes last, so the arrows replace the listed status with one that fits the selected
  // cue, while the others keep it.
  return isOwnKey(name) ? { status, ...ownKeys[name](shell, engines) } : undefined;
}

/** Through a passage verse by verse, through a song page by page, and otherwise from cue to cue. */
function previewStep(direction: 1 | -1, shell: Shell, engines: Engines): Key {
  // For a song and direction 1 this gives "Arrow Right -> Next preview lyric lines".
  const step = (what: string, run: Key['run']): Key => ({
    status: direction > 0 ? `Arrow Right -> Next ${what}` : `Arrow Left -> Previous ${what}`,
    repeats: true,
    run,
  });
  // Looked up at each press, so the same arrow changes its meaning as soon as another type of cue
  // is selected.
  switch (selectedCue(shell.state.queue).type) {
    case 'bible':
      return step('preview Bible verse', () => engines.get(scripture).stepScriptureVerse(direction, 'selected'));
    case 'song':
      return step('preview lyric lines', () => shell.run(pageLyrics, direction, 'selected'));
    default:
      return step('cue', () => shell.run(stepCue, direction));
  }
}
