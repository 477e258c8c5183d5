import type { MidiEvent, MidiInput } from '../../shell/engine/midi-access.ts';
import { type MidiControlMessage, parseMidiMessage } from '../model/midi-message.ts';
import { type MidiPorts, portIdOf } from './midi-ports.ts';

export type NamedMidiInput = { readonly id: string; readonly name: string };

type Handlers = {
  receive(message: MidiControlMessage): void;
  /** Once on connecting, and whenever something was plugged in or pulled out. */
  changed(inputs: readonly NamedMidiInput[]): void;
  /** Before `receive`, and also for what is no control: clock, timecode, machine control. */
  receiveRaw?(bytes: readonly number[], now: number, inputId: string, inputName: string): void;
};

const UNNAMED = 'Unnamed MIDI input';

/** Hears, on every input, what no learn, no control on screen and no command of the workspace took. Connects once. */
export class MidiInputHub {
  readonly #ports: MidiPorts;
  readonly #handlers: Handlers;
  readonly #ending = new AbortController();
  #inputs: readonly NamedMidiInput[] = [];

  constructor(ports: MidiPorts, handlers: Handlers) {
    this.#ports = ports;
    this.#handlers = handlers;
  }

  /** Fails with a sentence for the operator. After `disconnect`, an access that still arrives is dropped. */
  connect(): Promise<void> {
    return this.#ports.open(
      { portsChanged: (inputs) => this.#refresh(inputs), overhear: (event, id) => this.#hear(event, id) },
      this.#ending.signal,
    );
  }

  disconnect(): void {
    this.#ending.abort();
  }

  nameOf(inputId: string): string {
    return this.#inputs.find(({ id }) => id === inputId)?.name ?? UNNAMED;
  }

  #refresh(ports: readonly MidiInput[]): void {
    this.#inputs = ports.map((port) => ({ id: portIdOf(port), name: port.name || UNNAMED }));
    this.#handlers.changed(this.#inputs);
  }

  #hear({ data }: MidiEvent, id: string): void {
    const name = this.nameOf(id);
    this.#handlers.receiveRaw?.(Array.from(data ?? []), performance.now(), id, name);
    const message = parseMidiMessage(data, id, name);
    if (message) this.#handlers.receive(message);
  }
}
