/*
 * Watches the MIDI and the key bindings and puts a status line back to rest when it names a
 * binding that has just gone. The MIDI line returns to the inputs, the key line to its opening
 * text.
 */
import type { Area } from '../../shell/area.ts';
import { initialControl } from '../model/control-state.ts';
import { changeControl } from '../operations/change-control.ts';
import { learnedStatus } from '../operations/learn.ts';
import { workspaceMidi } from './workspace-midi.ts';

/** A project's file, or a hand, can take away the very mapping that the panel has just named. */
export const forgetGoneMappings: NonNullable<Area['start']> = (shell, _, engines) => {
  const stopMidi = shell.watch(
    ({ control }) => control.midiBindings,
    (left, before) => {
      const { midiStatus } = shell.state.control;
      // A key binding carries its sentence as a label; for MIDI it is rebuilt from the binding.
      const isNamedIn = (bindings: typeof left) =>
        bindings.some((binding) => learnedStatus(shell.state, binding) === midiStatus);
      // Both halves are needed: other messages stay, and so does the name of a binding replaced by
      // an equal one.
      if (isNamedIn(before) && !isNamedIn(left)) engines.get(workspaceMidi).tellOfInputs();
    },
  );
  const stopKeys = shell.watch(
    ({ control }) => control.keyBindings,
    (left, before) => {
      const isNamedIn = (bindings: typeof left) =>
        bindings.some(({ label }) => label === shell.state.control.keyStatus);
      if (isNamedIn(before) && !isNamedIn(left)) shell.run(changeControl, { keyStatus: initialControl.keyStatus });
    },
  );
  return () => {
    stopMidi();
    stopKeys();
  };
};
