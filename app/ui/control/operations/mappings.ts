/*
 * Changes MIDI mappings that exist already: merges those of a reviewed file, points one at another
 * command or sets its input mode. Bindings are found by id and copied with their changes, and the
 * new list goes into the state through withControl. Only the import gives a sentence for the
 * activity line.
 */
import { refuseUnless } from '../../../shared/refusal.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { MidiInputMode, WorkspaceMidiBinding } from '../model/bindings.ts';
import { findCommand, workspaceMidiCommands } from '../model/commands.ts';
import { type ConflictPolicy, mergeImportedMidiMappings, type ProjectMidiBinding } from '../model/mapping-file.ts';
import { isSameInput } from '../model/midi-input.ts';
import { controlName } from '../model/midi-message.ts';
import { withControl } from './change-control.ts';

/** A file that was read, and the text of the list that it was reviewed against. */
export type ReviewedMappings = { readonly bindings: readonly ProjectMidiBinding[]; readonly expected: string };

/** Whoever runs it disconnects MIDI: what a file brings must not act before the operator wants it to. */
export const applyImportedMidiMappings: Operation<[reviewed: ReviewedMappings, policy: ConflictPolicy]> = (
  state,
  { newId },
  { bindings, expected },
  policy,
) => {
  const current = state.control.midiBindings;
  // The comparison is by text, so a change in order counts as well as one in content. Without it,
  // the merge could rest on choices made against another list.
  refuseUnless(JSON.stringify(current) === expected, 'Mappings changed since review; review the file again');
  const commands = workspaceMidiCommands(state.mixer.channels.length);
  const midiBindings = mergeImportedMidiMappings(current, bindings, commands, policy, () => newId('midi-binding'));
  return withControl(
    state,
    { midiBindings },
    'Workspace MIDI mappings imported; input disconnected until explicit Connect MIDI',
  );
};

const changed = ({ control }: State, id: string, part: Partial<WorkspaceMidiBinding>) =>
  control.midiBindings.map((binding) => (binding.id === id ? { ...binding, ...part } : binding));

export const retargetMidiBinding: Operation<[id: string, command: string]> = (state, _, id, command) => {
  const binding = state.control.midiBindings.find((one) => one.id === id);
  const target = findCommand(command, state.mixer.channels.length);
  // A binding removed in the meantime, or a command that the mixer's present channels don't offer,
  // leaves everything as it was.
  if (!binding || !target) return {};
  const [kind = 0, number = 0] = binding.trigger.split(':').map(Number);
  const label = `${controlName(kind, number)} → ${target.label}`;
  // The label is made anew because the old one names the old target. A button also gets the mode
  // 'absolute', since clicks of an endless encoder do nothing to a button; for a fader the spread
  // adds nothing and the mode stays.
  const all = changed(state, id, { command, label, ...(target.kind === 'button' && { mode: 'absolute' }) });
  // One control never has the same target twice: a toggle would undo itself.
  const midiBindings = all.filter((one) => one.id === id || one.command !== command || !isSameInput(one, binding));
  // The binding keeps its id and its place in the list; what was filtered out is another binding
  // of the same input to the same command.
  return withControl(state, { midiBindings });
};

export const setMidiInputMode: Operation<[id: string, mode: MidiInputMode]> = (state, _, id, mode) =>
  withControl(state, { midiBindings: changed(state, id, { mode }) });
