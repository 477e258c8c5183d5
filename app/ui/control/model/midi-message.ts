import { isByte, isWholeWithin } from '../../../shared/check.ts';

export const NOTE_OFF = 0x80;
export const NOTE_ON = 0x90;
export const CONTROL_CHANGE = 0xb0;

/** What a knob, fader or pad sends. */
export type MidiControlMessage = {
  readonly deviceId: string;
  readonly deviceName: string;
  /** From 1 to 16. */
  readonly channel: number;
  readonly type: 'cc' | 'note';
  readonly number: number;
  /** 0 for a note that is let go. */
  readonly value: number;
};

export const isMidiValue = isWholeWithin(0, 127);
export const isMidiChannel = isWholeWithin(1, 16);

/** Nothing for whatever else travels on the wire: pitch bend, program changes, the clock. */
export function parseMidiMessage(
  bytes: ArrayLike<number> | null,
  deviceId: string,
  deviceName: string,
): MidiControlMessage | undefined {
  if (bytes?.length !== 3) return undefined;
  const [status, number, value] = Array.from(bytes);
  if (!isByte(status) || !isMidiValue(number) || !isMidiValue(value)) return undefined;
  const kind = status & 0xf0;
  if (kind !== NOTE_OFF && kind !== NOTE_ON && kind !== CONTROL_CHANGE) return undefined;
  const type = kind === CONTROL_CHANGE ? 'cc' : 'note';
  return { deviceId, deviceName, channel: (status & 0x0f) + 1, type, number, value: kind === NOTE_OFF ? 0 : value };
}

export const isActionableMidi = ({ type, value }: MidiControlMessage): boolean => type === 'cc' || value > 0;

/** What a binding answers to. What it leaves unset may be anything. */
export type MidiAddress = Pick<MidiControlMessage, 'type' | 'number'> &
  Partial<Pick<MidiControlMessage, 'channel' | 'deviceId' | 'deviceName'>>;

/** Whether one of the bindings would answer the same message as the candidate. */
export function hasMidiBindingConflict(bindings: readonly MidiAddress[], candidate: MidiAddress): boolean {
  const fields = ['type', 'number', 'channel', 'deviceId', 'deviceName'] as const;
  return bindings.some((binding) =>
    fields.every((field) => (binding[field] ?? candidate[field]) === (candidate[field] ?? binding[field])),
  );
}

/** What came in, in the operator's words. */
export function controlName(kind: number, number: number): string {
  if (kind === CONTROL_CHANGE) return `CC ${number}`;
  return `${kind === NOTE_ON ? 'Note' : 'MIDI'} ${number}`;
}
