/*
 * Checks stored bindings between MIDI controls and controls on screen, matches messages against
 * them and scales a message's value to a slider. listensTo needs device, channel, type and number
 * all to agree before valueWithin is worth asking.
 */
import { isOneOf, isRecordOf, isTextUpTo, readEach } from '../../../shared/check.ts';
import { clamp } from '../../../shared/clamp.ts';
import { type NumberRange, tidy } from '../../shell/model/number-range.ts';
import { isMidiChannel, isMidiValue, type MidiControlMessage } from './midi-message.ts';

/** A control of a controller that works a control on screen. */
export type ParameterMidiBinding = Pick<MidiControlMessage, 'channel' | 'type' | 'number'> & {
  /** Finds the control on screen again. */
  readonly id: string;
  readonly device: string;
};

const MOST_BINDINGS = 4096;

const isParameterBinding = isRecordOf<ParameterMidiBinding>({
  id: isTextUpTo(2047),
  device: isTextUpTo(2047),
  channel: isMidiChannel,
  type: isOneOf(['cc', 'note']),
  number: isMidiValue,
});

export const readParameterBindings = (stored: unknown): readonly ParameterMidiBinding[] =>
  Array.isArray(stored) ? readEach(isParameterBinding, stored).slice(0, MOST_BINDINGS) : [];

export const listensTo = ({ device, channel, type, number }: ParameterMidiBinding, message: MidiControlMessage) =>
  device === message.deviceId && channel === message.channel && type === message.type && number === message.number;

/** Where a fader at this value puts a slider. */
export function valueWithin({ min, max, step }: NumberRange, value: number): number {
  const along = (value / 127) * (max - min);
  // Steps count from min, and rounding can pass max: for 0 to 10 by 4, a value of 127 gives 2.5
  // steps, rounds to 3, makes 12 and is clamped to 10. A step of 0 skips the division.
  return tidy(clamp(min + (step === 0 ? along : Math.round(along / step) * step), min, max));
}
