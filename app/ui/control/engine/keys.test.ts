/*
 * Presses keys through productionKeys in a test shell and reads the outcome from the state: the
 * status line, the latest activity and what Program shows. Single presses each get a fresh shell,
 * while the learn test keeps one shell, since it is about what one press leaves for the next.
 */
import { expect, test } from 'vitest';
import type { Engines } from '../../shell/engines.ts';
import { openTestShell } from '../../testing/shell.ts';
import type { KeyBinding } from '../model/bindings.ts';
import { workspaceMidiCommands } from '../model/commands.ts';
import { startKeyLearn } from '../operations/learn.ts';
import { type Press, productionKeys } from './keys.ts';

/**
 * Escape with no learn waiting, and the left and right arrows on a Bible cue, do ask for an
 * engine, so they can't be pressed with this stub.
 */
const engines: Engines = {
  areas: [],
  get() {
    throw new Error('These keys need no engine');
  },
};

const noModifiers = { metaKey: false, ctrlKey: false, altKey: false, shiftKey: false };

/**
 * Runs the action at once and returns the state after it. An undefined action means the key was
 * not taken. The code is empty unless a test gives one, so the key's name alone must do.
 */
function pressed(key: string, more: Partial<Press> = {}, keyBindings: readonly KeyBinding[] = []) {
  const { shell } = openTestShell((state) => ({ ...state, control: { ...state.control, keyBindings } }));
  const action = productionKeys({ key, code: '', repeat: false, ...noModifiers, ...more }, shell, engines);
  action?.();
  return { taken: action !== undefined, ...shell.state };
}

// The shell opens with a song selected, which is why Arrow Left pages through lyrics here.
test.each([
  ['Enter', 'Enter -> Take selected cue live', 'Blessed Assurance is now live'],
  ['ArrowDown', 'Arrow Down -> Next cue', 'Psalm 23:1-3 loaded in Preview'],
  ['ArrowUp', 'Arrow Up -> Previous cue', 'Prayer Night loaded in Preview'],
  ['ArrowLeft', 'Arrow Left -> Previous preview lyric lines', 'Previous lyric lines loaded'],
  ['PageDown', 'Page Down -> Next lyric lines', 'Next lyric lines loaded'],
  ['b', 'B -> Fade to black', 'Program faded to black'],
  ['C', 'C -> Clear graphics', 'Graphics cleared'],
  [' ', 'Space -> Play / pause composition', 'Keyboard toggled composition playback'],
  ['End', 'End -> Playhead to end', 'Playhead moved to end'],
])('“%s” reports what its button reports', (key, status, sentence) => {
  const { control, activity } = pressed(key);
  expect([control.keyStatus, activity.latest]).toEqual([status, sentence]);
});

// Where the key types no Latin letter, its place on the board counts, so KeyB darkens Program.
// Where it types one, the letter counts, so neither x nor ç in that place does.
test.each([
  ['Russian', 'и', 'KeyB', true],
  ['Arabic', 'لا', 'KeyB', true],
  ['Thai', 'ิ', 'KeyB', true],
  ['Dvorak, on its own B', 'b', 'KeyN', true],
  ['Dvorak, where others have theirs', 'x', 'KeyB', false],
  ['Turkish F, where others have theirs', 'ç', 'KeyB', false],
])('fade to black on a layout: %s', (_, key, code, black) => {
  expect(pressed(key, { code }).program.blackout).toBe(black);
});

test.each(['ctrlKey', 'metaKey', 'altKey', 'shiftKey'])('with %s a default key is left to the browser', (modifier) => {
  expect(pressed('c', { [modifier]: true }).taken).toBe(false);
});

// The held keys are still taken, though nothing runs: the activity keeps its opening text.
test('a key that is held down steps on, but neither takes nor flashes', () => {
  expect(pressed('ArrowDown', { repeat: true }).activity.latest).toContain('loaded in Preview');
  for (const key of ['Enter', 'b', 'c', 's', ' ']) {
    expect(pressed(key, { repeat: true })).toMatchObject({ taken: true, activity: { latest: 'Ready for service' } });
  }
});

/**
 * The label holds the bare command id, so a binding made here can be told from one that a learn
 * wrote with the command's proper name.
 */
const binding = (key: string, command: string): KeyBinding => ({
  id: key,
  key,
  command,
  label: `${key} -> ${command}`,
});

test('a taught key goes before a default one, and a song section before both', () => {
  expect(pressed('b', {}, [binding('B', 'clear-graphics')]).program).toMatchObject({
    blackout: false,
    graphicsCleared: true,
  });
  // Every plain object inherits a constructor, so a careless lookup would find this one. The key
  // must do nothing, and not fall back to the blackout that B has by default.
  expect(pressed('b', {}, [binding('B', 'constructor')]).program.blackout).toBe(false);
  expect(pressed('p', { ctrlKey: true }, [binding('Ctrl+P', 'blackout')]).program.blackout).toBe(true);
  // The taught name Shift+! fits this press, but so does the section shortcut for the digit, and
  // that is asked first.
  const { program, control } = pressed('!', { code: 'Digit1', shiftKey: true }, [binding('Shift+!', 'blackout')]);
  expect([program.blackout, control.keyStatus]).toEqual([false, 'Shift+1 -> Verse 1']);
});

test('a taught key reaches faders and the mixer too', () => {
  expect(pressed('t', {}, [binding('T', 'text-size')]).program.textFormat.size).toBe(90);
  // Channel ids count from one, so channel-2 is at index 1.
  expect(pressed('m', {}, [binding('M', 'audio.channel-2.mute')]).mixer.channels[1]?.mute).toBe(true);
});

test('a learn takes the next whole key, and nothing else hears it, however long it is held', () => {
  const keyBindings = [binding('B', 'take-live'), binding('N', 'next-cue'), binding('P', 'previous-cue')];
  const { shell } = openTestShell((state) => ({ ...state, control: { ...state.control, keyBindings } }));
  const { queue, program } = shell.state;
  const press = (key: string, repeat = false) =>
    productionKeys({ key, code: '', repeat, ...noModifiers }, shell, engines)?.();

  shell.run(startKeyLearn, 'next-cue');
  press('Escape');
  expect(shell.state.control).toMatchObject({ keyBindings, keyStatus: 'Keyboard shortcut learn cancelled' });

  shell.run(startKeyLearn, 'next-cue');
  // Shift alone is no whole key, so the learn goes on waiting and b is what gets taught.
  press('Shift');
  press('b');
  // The key is still held after the learn. This repeat must not run the command it was just given,
  // although that command does repeat.
  press('b', true);
  // B has left take-live for the new command, and N, which had that command before, is gone.
  expect(shell.state.control.keyBindings.map(({ label }) => label)).toEqual(['B -> Next cue', 'P -> previous-cue']);
  expect(shell.state).toMatchObject({ queue, program, activity: { latest: 'Next cue mapped to keyboard' } });
  // A fresh press ends the pause after the learn and runs the command.
  press('b');
  expect(shell.state.activity.latest).toBe('Psalm 23:1-3 loaded in Preview');
});

test('the catalogue follows the mixer', () => {
  // Counted through a set, so two commands with the same id would show as a lower number.
  expect(new Set(workspaceMidiCommands().map(({ id }) => id)).size).toBe(192);
  // Twelve channels with three commands each make 36.
  expect(workspaceMidiCommands(12).filter(({ id }) => id.startsWith('audio.channel-'))).toHaveLength(36);
});
