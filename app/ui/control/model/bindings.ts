import { isOneOf, isOptional, isRecordOf, isText, isWithin } from '../../../shared/check.ts';

/** A control of a MIDI controller that runs a command. */
export type WorkspaceMidiBinding = {
  readonly id: string;
  readonly command: string;
  /** Absent on old bindings: any device, any channel. */
  readonly device?: string;
  readonly channel?: number;
  /** The port's name. */
  readonly input: string;
  readonly label: string;
  /** `176:` or `144:` and the number of the controller or note. */
  readonly trigger: string;
  /** Absent: absolute. */
  readonly mode?: MidiInputMode;
};

const midiInputModes = [
  'absolute',
  'relative-twos-complement',
  'relative-binary-offset',
  'relative-sign-magnitude',
] as const;
export type MidiInputMode = (typeof midiInputModes)[number];
export const isMidiInputMode = isOneOf(midiInputModes);

/** A learned keyboard shortcut. */
export type KeyBinding = {
  readonly id: string;
  readonly command: string;
  /** Modifiers and key, joined by `+`. */
  readonly key: string;
  readonly label: string;
};

export const isMidiBinding = isRecordOf<WorkspaceMidiBinding>({
  id: isText,
  command: isText,
  device: isOptional(isText),
  channel: isOptional(isWithin(1, 16)),
  input: isText,
  label: isText,
  trigger: isText,
  mode: isOptional(isMidiInputMode),
});

export const isKeyBinding = isRecordOf<KeyBinding>({ id: isText, command: isText, key: isText, label: isText });
