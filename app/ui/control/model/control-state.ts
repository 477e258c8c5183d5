import type { KeyBinding, WorkspaceMidiBinding } from './bindings.ts';

/** What keys and controllers do, newest first, and how the panel that teaches them stands. */
export type ControlState = {
  readonly midiBindings: readonly WorkspaceMidiBinding[];
  readonly keyBindings: readonly KeyBinding[];
  /** The commands to be taught next. */
  readonly midiCommand: string;
  readonly keyCommand: string;
  /** What the last key did. */
  readonly keyStatus: string;
  readonly midiOutputId: string;
  readonly midiFeedback: boolean;
};

export const initialControl: ControlState = {
  midiBindings: [],
  keyBindings: [],
  midiCommand: 'take-live',
  keyCommand: 'take-live',
  keyStatus: 'Waiting for keyboard shortcut',
  midiOutputId: '',
  midiFeedback: false,
};
