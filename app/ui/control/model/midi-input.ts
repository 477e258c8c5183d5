import { clamp } from '../../../shared/clamp.ts';
import type { MidiInputMode, WorkspaceMidiBinding } from './bindings.ts';
import { CONTROL_CHANGE, isMidiValue, type MidiAddress, type MidiControlMessage, NOTE_ON } from './midi-message.ts';

/** The most that one message of an endless encoder moves. */
export const LARGEST_STEP = 16;

/** How far an endless encoder was turned. Makers of controllers say it in three ways. */
export function decodeRelativeMidi(value: number, mode: MidiInputMode): number | undefined {
  if (!isMidiValue(value) || mode === 'absolute') return undefined;
  const backwards = mode === 'relative-twos-complement' ? value - 128 : 64 - value;
  const signed = value === 64 ? 0 : value < 64 ? value : backwards;
  return clamp(mode === 'relative-binary-offset' ? value - 64 : signed, -LARGEST_STEP, LARGEST_STEP);
}

type Control = Pick<MidiControlMessage, 'type' | 'number'>;

/** One control of one controller. */
export type BoundInput = Pick<WorkspaceMidiBinding, 'trigger' | 'device' | 'channel'>;

export const kindOf = ({ type }: Control): number => (type === 'cc' ? CONTROL_CHANGE : NOTE_ON);

export const triggerOf = (control: Control): string => `${kindOf(control)}:${control.number}`;

export const inputOf = (message: MidiControlMessage): BoundInput => ({
  trigger: triggerOf(message),
  device: message.deviceId,
  channel: message.channel,
});

export function answersTo(binding: WorkspaceMidiBinding, message: MidiControlMessage): boolean {
  const { trigger, device = message.deviceId, channel = message.channel } = binding;
  return trigger === triggerOf(message) && device === message.deviceId && channel === message.channel;
}

/** What a binding answers to, as other sorts of mappings write it. */
export function addressOf({ trigger, device: deviceId, channel }: BoundInput): MidiAddress {
  const [kind, number = 0] = trigger.split(':').map(Number);
  return { type: kind === CONTROL_CHANGE ? 'cc' : 'note', number, channel, deviceId };
}

export const isSameInput = (one: BoundInput, other: BoundInput): boolean =>
  one.trigger === other.trigger && one.device === other.device && one.channel === other.channel;

/**
 * What the message of a mapped button tells the tracker. A CC may be a fader's, and is down from its middle on. A key always
 * tells that it is let go: until then, it is no new press.
 */
export const pressureOf = ({ type, value }: MidiControlMessage): number =>
  type === 'note' ? Math.min(value, 1) : value < 64 ? 0 : value;

const LARGEST_VALUE = 127;
/** A button that repeats while it is held does so faster. */
const REPEAT_MS = 400;

/** A button acts once, and again only after it was let go. Some never tell that, and send their largest value again. */
export class MidiPressTracker {
  /** When each binding's button was last heard, and its value. */
  readonly #held = new Map<string, { readonly value: number; readonly at: number }>();

  /** Whether the value is a new press of the binding's button. */
  press(bindingId: string, value: number, at: number): boolean {
    const before = this.#held.get(bindingId);
    if (value > 0) this.#held.set(bindingId, { value, at });
    else this.#held.delete(bindingId);
    const isAgain = value === LARGEST_VALUE && before?.value === value && at - before.at > REPEAT_MS;
    return value > 0 && (!before || isAgain);
  }

  reset(): void {
    this.#held.clear();
  }
}
