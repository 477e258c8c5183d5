import { refuseUnless } from '../../../shared/refusal.ts';
import { type MidiDispatchChain, midiDispatchChain } from '../../control/engine/midi-dispatch-chain.ts';
import type { NamedMidiInput } from '../../control/engine/midi-input-hub.ts';
import { type MidiPorts, midiPorts, portIdOf } from '../../control/engine/midi-ports.ts';
import { type TaughtMidi, taughtMidi } from '../../control/engine/taught-midi.ts';
import { parseMidiMessage } from '../../control/model/midi-message.ts';
import type { MidiEvent, MidiInput } from '../../shell/engine/midi-access.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
import { type SongEngine, songEngine } from './song-engine.ts';
import { type StudioView, studioView } from './studio-view.ts';

/** MIDI keyboards for the song. It hears only what no learn and no taught control has taken. */
export class SongKeyboard implements Engine {
  /** Nothing before it was connected. */
  readonly inputs = new Signal<readonly NamedMidiInput[] | undefined>(undefined);
  readonly #ports: MidiPorts;
  readonly #chain: MidiDispatchChain;
  readonly #taught: TaughtMidi;
  readonly #engine: SongEngine;
  readonly #view: StudioView;
  readonly #ending = new AbortController();

  constructor(ports: MidiPorts, chain: MidiDispatchChain, taught: TaughtMidi, engine: SongEngine, view: StudioView) {
    this.#ports = ports;
    this.#chain = chain;
    this.#taught = taught;
    this.#engine = engine;
    this.#view = view;
  }

  async connectMidiKeyboard(): Promise<void> {
    refuseUnless(this.#ports.isSupported, 'MIDI keyboard requires Web MIDI');
    if (this.inputs.get()) return;
    const { signal } = this.#ending;
    await this.#ports.open({ portsChanged: (inputs) => this.#follow(inputs) }, signal);
    if (signal.aborted) return;
    const stopListening = this.#chain.addMidiListener((...message) => this.#receive(...message));
    signal.addEventListener('abort', stopListening);
  }

  close(): void {
    this.#ending.abort();
  }

  #follow(ports: readonly MidiInput[]): void {
    const inputs = ports.map((port) => ({ id: portIdOf(port), name: port.name || 'MIDI keyboard' }));
    // A keyboard that is pulled out lifts no key any more.
    if (this.inputs.get()?.some(({ id }) => !inputs.some((input) => input.id === id))) this.#engine.panicMidi();
    this.inputs.set(inputs);
  }

  #receive({ data }: MidiEvent, port: string, portName: string): boolean {
    if (!this.#engine.context) return false;
    const message = parseMidiMessage(data, port, portName);
    // Commands are asked after the song: the pad for TAKE would play a note to the room instead.
    if (message && this.#taught.isTaught(message)) return false;
    const { quantizesRecording, grid } = this.#view.get();
    try {
      return this.#engine.midi.receive(Array.from(data ?? []), port, quantizesRecording ? grid : 0);
    } catch (problem) {
      this.#view.report(problem);
      this.#engine.panicMidi();
      return true;
    }
  }
}

export const songKeyboard: EngineMaker<SongKeyboard> = (_shell, _services, engines) =>
  new SongKeyboard(
    engines.get(midiPorts),
    engines.get(midiDispatchChain),
    engines.get(taughtMidi),
    engines.get(songEngine),
    engines.get(studioView),
  );
