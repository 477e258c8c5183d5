/*
 * Turns bindings into a portable JSON file and merges such a file back into the current ones. Text
 * is parsed and checked entry by entry, then against the command catalogue, and one bad entry
 * refuses the whole file. Export puts bindings through the same entry and catalogue checks, but
 * leaves out what fails. Two keys decide what is equal: the input alone for conflicts, the input
 * with its parameter for duplicates. Nothing is stored here; a merge returns a new list.
 */
import { isOneOf, isOptional, isRecordOf, isText, isTextLike } from '../../../shared/check.ts';
import { parseJson } from '../../../shared/parse-json.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { isMidiInputMode, type MidiInputMode, type WorkspaceMidiBinding } from './bindings.ts';
import type { WorkspaceMidiCommand } from './commands.ts';
import { triggerOf } from './midi-input.ts';
import { CONTROL_CHANGE, isMidiChannel, isMidiValue, NOTE_ON } from './midi-message.ts';

export const MOST_MAPPINGS = 512;
/**
 * Compared with the length of the text, so it counts UTF-16 units and not bytes: 256 * 1024.
 */
export const LARGEST_MAPPING_FILE = 262_144;
export const FILE_TOO_LARGE = 'MIDI mappings exceed 256 KB';

/** A mapping as it travels: one exact input, and the stable id of what it works. */
export type ProjectMidiBinding = {
  readonly parameter: string;
  readonly device: string;
  readonly channel: number;
  readonly kind: 'cc' | 'note';
  readonly number: number;
  /** Absent: absolute. */
  readonly mode?: MidiInputMode;
};

export type ConflictPolicy = 'replace-conflicts' | 'keep-existing';

type Commands = readonly WorkspaceMidiCommand[];

/**
 * Two to 160 characters, the first a lower-case letter.
 */
export const isMidiParameterId = isTextLike(/^[a-z][a-z0-9._:-]{1,159}$/);

const hasBindingFields = isRecordOf<ProjectMidiBinding>({
  parameter: isMidiParameterId,
  // A name of blanks alone is refused, but spaces around a name are kept, and count when inputs
  // are compared.
  device: (value): value is string => isText(value) && value.length <= 256 && value.trim() !== '',
  channel: isMidiChannel,
  kind: isOneOf(['cc', 'note']),
  number: isMidiValue,
  mode: isOptional(isMidiInputMode),
});

export const isRelative = ({ mode = 'absolute' }: { readonly mode?: MidiInputMode }): boolean => mode !== 'absolute';

/** In the file's order of keys, and nothing else. */
function reduced(binding: ProjectMidiBinding): ProjectMidiBinding {
  // An explicit `absolute` is dropped like an absent mode, so both give the same file. Fields that
  // are not named here do not survive.
  const { parameter, device, channel, kind, number, mode } = binding;
  return { parameter, device, channel, kind, number, ...(isRelative(binding) && { mode }) };
}

/**
 * Written as JSON so that no character in a device name can blur the border between the parts. The
 * mode is left out: an input stays the same input however its values are read.
 */
export const midiInputKey = ({ device, channel, kind, number }: Omit<ProjectMidiBinding, 'parameter'>): string =>
  JSON.stringify([device, channel, kind, number]);
/**
 * Two parameters on one input have different keys, so a file may let one control work several
 * commands.
 */
const midiBindingKey = (binding: ProjectMidiBinding): string => binding.parameter + midiInputKey(binding);

/**
 * The colon belongs to the test: `176:7` is a cc and `144:36` a note, while `1760:7` is neither.
 */
export function midiBindingKind({ trigger }: WorkspaceMidiBinding): ProjectMidiBinding['kind'] | undefined {
  if (trigger.startsWith(`${CONTROL_CHANGE}:`)) return 'cc';
  return trigger.startsWith(`${NOTE_ON}:`) ? 'note' : undefined;
}

/**
 * Relative modes are for controllers only; a note with one is refused.
 */
const isExplicit = (entry: unknown): entry is ProjectMidiBinding =>
  hasBindingFields(entry) && (entry.kind === 'cc' || !isRelative(entry));

/** Nothing for an old binding, which answers to any device or channel. */
export function toProjectMidiBinding(binding: WorkspaceMidiBinding): ProjectMidiBinding | undefined {
  const { command: parameter, device, channel, trigger, mode } = binding;
  const [kind, digits] = [midiBindingKind(binding), /^\d+:(\d+)$/.exec(trigger)?.[1]];
  // `digits` is still text here, so number 0 passes as '0'. The number's range is not checked at
  // this point; `isExplicit` does that for an export.
  if (!kind || !digits || !device || !channel) return undefined;
  return reduced({ parameter, device, channel, kind, number: Number(digits), mode });
}

export const midiMappingFileText = (bindings: readonly unknown[], indent?: number): string =>
  JSON.stringify({ version: 1, scope: 'project', bindings }, null, indent);

export function parseProjectMidiMappings(text: string): readonly ProjectMidiBinding[] {
  // Comes before parsing, so that an oversized text is never parsed.
  refuseUnless(text.length <= LARGEST_MAPPING_FILE, FILE_TOO_LARGE);
  const { version, scope, bindings } = asRecord(parseJson(text));
  if (version !== 1 || scope !== 'project' || !Array.isArray(bindings) || bindings.length > MOST_MAPPINGS) {
    throw new Refusal('Expected version 1 project MIDI mappings');
  }
  const seen = new Set<string>();
  return bindings.map((entry: unknown) => {
    if (!isExplicit(entry)) throw new Refusal('Invalid explicit MIDI binding');
    // The key is only built once the entry has passed `isExplicit`, as it reads the entry's
    // fields. A throw ends the whole `map`, so no partial list gets out.
    refuseUnless(!seen.has(midiBindingKey(entry)), 'Duplicate MIDI binding');
    seen.add(midiBindingKey(entry));
    return reduced(entry);
  });
}

/** A level needs a control that sends one, and only a level can be turned by steps. */
export const suits = (command: WorkspaceMidiCommand, input: Pick<ProjectMidiBinding, 'kind' | 'mode'>): boolean =>
  command.kind === 'fader' ? input.kind === 'cc' : !isRelative(input);

/**
 * An unknown id fails like an unsuitable input, so the same file can pass with a catalogue of more
 * channels and fail with one of fewer.
 */
const isSupported = (binding: ProjectMidiBinding, commands: Commands): boolean =>
  commands.some((command) => command.id === binding.parameter && suits(command, binding));

export function checkImportedMidiMappings(text: string, commands: Commands): readonly ProjectMidiBinding[] {
  const bindings = parseProjectMidiMappings(text);
  refuseUnless(
    bindings.every((binding) => isSupported(binding, commands)),
    'Mapping contains an unsupported target, fader input, or relative mode',
  );
  return bindings;
}

/** What an import would refuse is omitted: one such entry would cost the whole file. */
export function exportProjectMidiMappings(bindings: readonly WorkspaceMidiBinding[], commands: Commands) {
  // `isExplicit` also drops the undefined that old bindings turn into.
  const sound = bindings
    .map(toProjectMidiBinding)
    .filter(isExplicit)
    .filter((binding) => isSupported(binding, commands));
  const keys = sound.map(midiBindingKey);
  // Keeps the first of equal mappings. Repeats are missing from `count` but are not in `omitted`,
  // so the two need not add up to the number of bindings.
  const taken = sound.filter((binding, place) => keys.indexOf(midiBindingKey(binding)) === place);
  return { json: midiMappingFileText(taken, 2), omitted: bindings.length - sound.length, count: taken.length };
}

/**
 * Gives, for instance, `CC 7 → Live text size`.
 */
function projectBindingLabel({ parameter, kind, number }: ProjectMidiBinding, commands: Commands): string {
  return `${kind.toUpperCase()} ${number} → ${commands.find(({ id }) => id === parameter)?.label ?? parameter}`;
}

export function mergeImportedMidiMappings(
  current: readonly WorkspaceMidiBinding[],
  imported: readonly ProjectMidiBinding[],
  commands: Commands,
  policy: ConflictPolicy,
  newId: () => string,
): readonly WorkspaceMidiBinding[] {
  // The list is written out and read again, so that it meets the same limits, duplicate check and
  // target check as a file, wherever it came from.
  const checked = checkImportedMidiMappings(midiMappingFileText(imported), commands);
  refuseUnless(isOneOf(['replace-conflicts', 'keep-existing'])(policy), 'Choose an explicit conflict policy');
  const inputOf = (binding: WorkspaceMidiBinding) => {
    const exact = toProjectMidiBinding(binding);
    return exact && midiInputKey(exact);
  };
  // Holds only real keys; undefined is in the type so that the result of `inputOf` can be looked
  // up. Old bindings have no key and are therefore never replaced.
  const replaced = new Set<string | undefined>(policy === 'replace-conflicts' ? checked.map(midiInputKey) : []);
  const kept = current.filter((binding) => !replaced.has(inputOf(binding)));
  // Taken before anything is added, so imported mappings compete with the kept ones but not with
  // each other: two commands on one free input both come in.
  const inUse = new Set(kept.map(inputOf));
  const added = checked
    .filter((binding) => !inUse.has(midiInputKey(binding)))
    .map(
      (binding): WorkspaceMidiBinding => ({
        command: binding.parameter,
        id: newId(),
        input: binding.device,
        label: projectBindingLabel(binding, commands),
        trigger: triggerOf({ type: binding.kind, number: binding.number }),
        device: binding.device,
        channel: binding.channel,
        ...(binding.mode && { mode: binding.mode }),
      }),
    );
  const merged = [...kept, ...added];
  // Old bindings have no key and do not count. The check comes after replacing, so mappings that
  // made way leave room for new ones.
  refuseUnless(merged.filter(inputOf).length <= MOST_MAPPINGS, 'MIDI mappings exceed 512 bindings');
  return merged;
}
