import { refuseUnless } from '../../../shared/refusal.ts';
import { type MidiDispatchChain, midiDispatchChain } from '../../control/engine/midi-dispatch-chain.ts';
import type { NamedMidiInput } from '../../control/engine/midi-input-hub.ts';
import { type MidiPorts, midiPorts, portIdOf } from '../../control/engine/midi-ports.ts';
import { type TaughtMidi, taughtMidi } from '../../control/engine/taught-midi.ts';
import { isActionableMidi, parseMidiMessage } from '../../control/model/midi-message.ts';
import type { MidiEvent, MidiInput } from '../../shell/engine/midi-access.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
import { accountStorageKey } from '../../shell/stored.ts';
import { type SongEngine, songEngine } from './song-engine.ts';
import { type SongTracks, songTracks } from './song-tracks.ts';
import { type StudioView, studioView } from './studio-view.ts';

type Parts = {
  readonly ports: MidiPorts;
  readonly chain: MidiDispatchChain;
  readonly taught: TaughtMidi;
  readonly engine: SongEngine;
  readonly tracks: Pick<SongTracks, 'wake'>;
  readonly view: StudioView;
  readonly store: KeyValueStore;
  readonly key: string;
};

/** MIDI keyboards for the song. It plays only what no learn takes, and what nobody was taught. */
export class SongKeyboard implements Engine {
  /** Nothing before it was connected. */
  readonly inputs = new Signal<readonly NamedMidiInput[] | undefined>(undefined);
  readonly #parts: Parts;
  readonly #ending = new AbortController();
  #connected: Promise<void> | undefined;

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  /** Whoever connected it once finds it so. After a no, only they may have the question put again. */
  resume(): void {
    const { ports, store, key } = this.#parts;
    if (store.get(key) === true && ports.isSupported && !ports.wasDeclined) this.connectMidiKeyboard().catch(() => {});
  }

  connectMidiKeyboard(): Promise<void> {
    this.#connected ??= this.#connect().catch((problem) => {
      this.#connected = undefined;
      throw problem;
    });
    return this.#connected;
  }

  close(): void {
    this.#ending.abort();
  }

  async #connect(): Promise<void> {
    const { ports, chain, store, key } = this.#parts;
    refuseUnless(ports.isSupported, 'MIDI keyboard requires Web MIDI');
    const { signal } = this.#ending;
    await ports.open({ portsChanged: (inputs) => this.#follow(inputs) }, signal);
    if (signal.aborted) return;
    const stopListening = chain.addMidiListener((...message) => this.#receive(...message));
    signal.addEventListener('abort', stopListening);
    // If it can't be kept, the next start waits for the button.
    store.set(key, true).catch(() => {});
  }

  #follow(ports: readonly MidiInput[]): void {
    const inputs = ports.map((port) => ({ id: portIdOf(port), name: port.name || 'MIDI keyboard' }));
    // A keyboard that is pulled out lifts no key any more.
    if (this.inputs.get()?.some(({ id }) => !inputs.some((input) => input.id === id))) this.#parts.engine.releaseKeys();
    this.inputs.set(inputs);
  }

  #receive({ data }: MidiEvent, port: string, portName: string): boolean {
    const { engine, tracks, taught, view } = this.#parts;
    const bytes = Array.from(data ?? []);
    const message = parseMidiMessage(bytes, port, portName);
    const isPress = message !== undefined && isActionableMidi(message);
    const isTaught = message !== undefined && taught.isTaught(message);
    // Commands are asked after the song: the pad for TAKE would play a note to the room instead. One that sounded before
    // it was taught still ends.
    if (isPress && isTaught) return false;
    if (!engine.context) {
      if (isPress && message.type === 'note' && engine.midi.isHeard(bytes, port)) tracks.wake();
      return false;
    }
    const { quantizesRecording, grid } = view.get();
    try {
      return engine.midi.receive(bytes, port, quantizesRecording ? grid : 0) && !isTaught;
    } catch (problem) {
      view.report(problem);
      engine.panicMidi();
      return true;
    }
  }
}

export const songKeyboard: EngineMaker<SongKeyboard> = ({ account }, { storage }, engines) =>
  new SongKeyboard({
    ports: engines.get(midiPorts),
    chain: engines.get(midiDispatchChain),
    taught: engines.get(taughtMidi),
    engine: engines.get(songEngine),
    tracks: engines.get(songTracks),
    view: engines.get(studioView),
    store: storage,
    key: accountStorageKey('corvellan-song-keyboard-v1', account.email),
  });
