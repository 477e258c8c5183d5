import type { MidiEvent } from '../../shell/engine/midi-access.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';

/** Answers whether it consumed the message. */
export type MidiReceiver = (event: MidiEvent, portId: string, portName: string) => boolean;

/**
 * The one path of every MIDI message, so that it is acted on once: a learn that waits comes first, then the controls
 * on screen that were taught, then the listeners in their order.
 */
export class MidiDispatchChain implements Engine {
  #capture: { readonly receive: MidiReceiver; readonly cancel: () => void } | undefined;
  #mapper: MidiReceiver | undefined;
  readonly #listeners = new Set<MidiReceiver>();
  readonly #answers = new WeakMap<MidiEvent, boolean>();

  /** Whoever asks again for the same event gets the same answer, and nothing is done twice. */
  dispatchMidiMessage(event: MidiEvent, portId: string, portName: string): boolean {
    const known = this.#answers.get(event);
    if (known !== undefined) return known;
    this.#answers.set(event, true);
    const receivers = this.#capture ? [this.#capture.receive] : [this.#mapper, ...this.#listeners];
    const consumed = receivers.some((receive) => receive?.(event, portId, portName));
    this.#answers.set(event, consumed);
    return consumed;
  }

  /** Takes every message until the returned function is called, or until another capture cancels it. */
  captureMidi(receive: MidiReceiver, cancel: () => void): () => void {
    const before = this.#capture;
    this.#capture = undefined;
    before?.cancel();
    const capture = { receive, cancel };
    this.#capture = capture;
    return () => {
      if (this.#capture === capture) this.#capture = undefined;
    };
  }

  setMidiMapper(receive: MidiReceiver): void {
    this.#mapper = receive;
  }

  addMidiListener(receive: MidiReceiver): () => void {
    this.#listeners.add(receive);
    return () => void this.#listeners.delete(receive);
  }

  close(): void {}
}

export const midiDispatchChain: EngineMaker<MidiDispatchChain> = () => new MidiDispatchChain();
