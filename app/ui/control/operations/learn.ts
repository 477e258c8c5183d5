/*
 * Teaches keys and MIDI controls to work commands, and takes those bindings away again. Starting
 * puts a command in `control.learning`; learnKey or learnMidi then builds the binding and ends the
 * learning. A MIDI control that already has another target parks its new binding in `midiConflict`
 * until settleMidiConflict gets a choice. Statuses for the panel and sentences for the activity
 * line travel in the same outcome as the change.
 */
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { WorkspaceMidiBinding } from '../model/bindings.ts';
import { commandLabel, findCommand } from '../model/commands.ts';
import { addressOf, inputOf, isSameInput, kindOf } from '../model/midi-input.ts';
import {
  controlName,
  hasMidiBindingConflict,
  type MidiAddress,
  type MidiControlMessage,
} from '../model/midi-message.ts';
import { withControl } from './change-control.ts';

export const labelOf = ({ mixer }: State, command: string): string => commandLabel(command, mixer.channels.length);

const KEY_CANCELLED = 'Keyboard shortcut learn cancelled';
const MIDI_CANCELLED = 'MIDI learn cancelled / existing mappings retained';

export const cancelLearn: Operation = (state) => {
  const { learning } = state.control;
  // An empty outcome has no `state`, which is why those who start learning fall back on the state
  // they were given.
  if (!learning) return {};
  return learning.by === 'key'
    ? withControl(state, { learning: null, keyStatus: KEY_CANCELLED }, KEY_CANCELLED)
    : withControl(state, { learning: null, midiStatus: MIDI_CANCELLED }, MIDI_CANCELLED);
};

export const startKeyLearn: Operation<[command: string]> = (state, moment, command) => {
  const label = labelOf(state, command);
  // Cancelling first gives a MIDI learn that was under way its cancelled status; otherwise the
  // panel would go on asking for a touch. Just the state of that outcome is used, so its sentence
  // isn't said.
  return withControl(
    cancelLearn(state, moment).state ?? state,
    { keyCommand: command, learning: { by: 'key', command }, keyStatus: `Press a key for ${label}` },
    `${label} is listening for a keyboard shortcut`,
  );
};

/** A command has one key, and a key one command. The name of a modifier alone is empty. */
export const learnKey: Operation<[command: string, key: string]> = (state, { newId }, command, key) => {
  // `learning` stays as it is, so holding Shift on the way to another key doesn't end the wait.
  if (!key) return withControl(state, { keyStatus: 'Press a letter, number, function key, arrow, or Space' });
  const label = labelOf(state, command);
  const binding = { command, id: newId('key-binding'), key, label: `${key} -> ${label}` };
  // Both sides are freed. With F1 on one command and F2 on another, teaching F1 to the second
  // drops both old bindings and leaves a single new one.
  const others = state.control.keyBindings.filter((other) => other.command !== command && other.key !== key);
  return withControl(
    state,
    { keyBindings: [binding, ...others], learning: null, keyJustLearned: true, keyStatus: binding.label },
    `${label} mapped to keyboard`,
  );
};

export const listenForMidi: Operation<[command: string]> = (state, moment, command) => {
  const label = labelOf(state, command);
  const midiStatus = `Touch a MIDI control for ${label}`;
  // A conflict still waiting for an answer is dropped here, so a later choice can't settle a
  // binding from an earlier attempt.
  return withControl(
    cancelLearn(state, moment).state ?? state,
    { midiCommand: command, learning: { by: 'midi', command }, midiConflict: null, midiStatus },
    `${label} is listening for MIDI`,
  );
};

/** `isTaken`: the control already works something that is no command. Only one of them would hear it. */
export const learnMidi: Operation<[command: string, message: MidiControlMessage, isTaken: boolean]> = (
  state,
  { newId },
  command,
  message,
  isTaken,
) => {
  // A fader needs a run of values, which a note doesn't give. Learning goes on, so the operator
  // can move another control straight away.
  if (message.type !== 'cc' && findCommand(command, state.mixer.channels.length)?.kind === 'fader') {
    return withControl(state, { midiStatus: 'Move a CC control to learn this continuous target' });
  }
  const binding: WorkspaceMidiBinding = {
    command,
    ...inputOf(message),
    id: newId('midi-binding'),
    input: message.deviceName,
    label: `${controlName(kindOf(message), message.number)} -> ${labelOf(state, command)}`,
  };
  // The same command on the same input is no conflict: withBinding replaces the old binding. A
  // command may also keep several inputs, since bindings on other inputs aren't touched.
  if (isTaken || state.control.midiBindings.some((other) => other.command !== command && isSameInput(other, binding))) {
    const midiStatus = 'This exact MIDI input already has a target. Choose Replace, Keep both, or Cancel.';
    // The binding waits complete with its id and label, and `midiBindings` is unchanged until the
    // operator chooses.
    return withControl(state, { learning: null, midiConflict: binding, midiStatus }, midiStatus);
  }
  return withBinding(state, binding, false);
};

export const settleMidiConflict: Operation<[choice: 'replace' | 'keep-both' | 'cancel']> = (state, _, choice) => {
  const { midiConflict } = state.control;
  if (!midiConflict) return {};
  if (choice === 'cancel')
    return withControl(state, { midiConflict: null, midiStatus: MIDI_CANCELLED }, MIDI_CANCELLED);
  return withBinding(state, midiConflict, choice === 'keep-both');
};

/** One control never has the same target twice: a toggle would undo itself. */
function withBinding(state: State, binding: WorkspaceMidiBinding, keepOtherTargets: boolean) {
  // Bindings on other inputs stay. On this input, say with commands A and B, learning B again with
  // keep-both leaves A and swaps the old B for the new; with replace, A goes too.
  const others = state.control.midiBindings.filter(
    (other) => !isSameInput(other, binding) || (keepOtherTargets && other.command !== binding.command),
  );
  return withControl(
    state,
    {
      midiBindings: [binding, ...others],
      learning: null,
      midiConflict: null,
      midiStatus: learnedStatus(state, binding),
    },
    `${labelOf(state, binding.command)} mapped to MIDI`,
  );
}

/** What the panel says of a mapping that was just learned. */
export function learnedStatus(state: State, { command, trigger }: WorkspaceMidiBinding): string {
  // A trigger such as '1:7' would give kind 1 and number 7. The zeros stand in for a part that is
  // absent, not for text that is no number, which becomes NaN.
  const [kind = 0, number = 0] = trigger.split(':').map(Number);
  return `${labelOf(state, command)} learned from ${controlName(kind, number)}`;
}

/**
 * Each binding is put to the conflict check in a list of its own, so the answer tells which
 * bindings clash and not just that one does.
 */
export const midiBindingsOf = ({ control }: State, address: MidiAddress): readonly WorkspaceMidiBinding[] =>
  control.midiBindings.filter((binding) => hasMidiBindingConflict([addressOf(binding)], address));

/** Frees a control for something that is no command. */
export const releaseMidi: Operation<[address: MidiAddress]> = (state, _, address) => {
  // `includes` compares by identity, which works because both filters go over the same array of
  // the same state.
  const freed = midiBindingsOf(state, address);
  return withControl(state, { midiBindings: state.control.midiBindings.filter((binding) => !freed.includes(binding)) });
};

/**
 * The id is looked for in both lists, so the caller needn't say whether it belongs to a key or a
 * MIDI control. An unknown id removes nothing.
 */
export const removeBinding: Operation<[id: string]> = (state, _, id) => {
  const stays = (binding: { readonly id: string }) => binding.id !== id;
  const { keyBindings, midiBindings } = state.control;
  return withControl(state, { keyBindings: keyBindings.filter(stays), midiBindings: midiBindings.filter(stays) });
};
