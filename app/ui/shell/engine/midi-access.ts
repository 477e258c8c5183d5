// What the console needs of the browser's MIDI: little enough that a test can bring its own ports.

export type MidiPort = {
  readonly id: string;
  readonly name: string | null;
  readonly manufacturer: string | null;
  readonly state: 'connected' | 'disconnected';
};

export type MidiEvent = { readonly data: ArrayLike<number> | null };

type Until = { readonly signal: AbortSignal };

export type MidiInput = MidiPort & {
  addEventListener(type: 'midimessage', listener: (event: MidiEvent) => void, until: Until): void;
};

export type MidiOutput = MidiPort & { send(data: number[]): void };

export type MidiAccess = {
  /** System-exclusive messages come through. */
  readonly sysexEnabled?: boolean;
  readonly inputs: { values(): Iterable<MidiInput> };
  readonly outputs: { values(): Iterable<MidiOutput> };
  addEventListener(type: 'statechange', listener: () => void, until: Until): void;
};
