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
  /** The key that was just taught may still be held down. */
  readonly keyJustLearned: boolean;
  /** The command that waits for the next key, or for the next control that is touched. */
  readonly learning: { readonly by: 'key' | 'midi'; readonly command: string } | null;
  /** Learnt on a control that already has a target: the operator decides. */
  readonly midiConflict: WorkspaceMidiBinding | null;
  readonly midiStatus: string;
  readonly midiOutputId: string;
  readonly midiFeedback: boolean;
};

export const initialControl: ControlState = {
  midiBindings: [],
  keyBindings: [],
  midiCommand: 'take-live',
  keyCommand: 'take-live',
  keyStatus: 'Waiting for keyboard shortcut',
  keyJustLearned: false,
  learning: null,
  midiConflict: null,
  midiStatus: 'No MIDI controller connected',
  midiOutputId: '',
  midiFeedback: false,
};
