export const keyOf = (prefix: string) => (email: string) => `${prefix}:${encodeURIComponent(email.toLowerCase())}`;

/** The show with the console's working state. */
export const consoleStorageKey = keyOf('corvellan-lighting-v1');
/** "on" or "off". */
export const autoOutputKey = keyOf('corvellan-lighting-auto-output-v1');
/** What a companion played last. */
export const playedKey = keyOf('corvellan-lighting-played-v1');
/** What was typed into "Add Lights". */
export const setupDraftKey = keyOf('corvellan-lighting-setup-v1');
/** Whether MIDI was left connected and its commands on, and for which input. */
export const midiPreferencesKey = keyOf('corvellan-lighting-midi');
/** The id of the cue list that GO plays. */
export const listOfGoKey = keyOf('corvellan-lighting-go-list-v1');
/** What programs of this computer may do by OSC. */
export const oscKey = keyOf('corvellan-lighting-osc-v1');
