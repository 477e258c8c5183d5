import { type ConnectionDevicePrefs, connectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import type { MidiEvent, MidiInput, MidiOutput } from '../../shell/engine/midi-access.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import type { WorkspaceMidiBinding } from '../model/bindings.ts';
import { initialControl } from '../model/control-state.ts';
import { answersTo, decodeRelativeMidi, MidiPressTracker } from '../model/midi-input.ts';
import {
  controlName,
  isActionableMidi,
  type MidiAddress,
  type MidiControlMessage,
  parseMidiMessage,
} from '../model/midi-message.ts';
import { applyMidiCommand, applyMidiEncoderDelta } from '../operations/apply-command.ts';
import { changeControl } from '../operations/change-control.ts';
import { cancelLearn, labelOf, learnMidi, listenForMidi, midiBindingsOf, releaseMidi } from '../operations/learn.ts';
import { targetOf } from '../operations/targets.ts';
import { type ControllerFeedback, controllerFeedback } from './controller-feedback.ts';
import { type FaderPull, faderPull } from './fader-pull.ts';
import { type MidiDispatchChain, midiDispatchChain } from './midi-dispatch-chain.ts';
import { type MidiPorts, type MidiUser, midiPorts } from './midi-ports.ts';
import { type MidiTeaching, type TaughtMidi, taughtMidi } from './taught-midi.ts';

/** From here on the status byte is no control's, but timecode, a clock's tick or a sign of life, many times a second. */
const SYSTEM = 0xf0;

type Parts = {
  readonly ports: MidiPorts;
  readonly chain: MidiDispatchChain;
  readonly feedback: ControllerFeedback;
  readonly prefs: ConnectionDevicePrefs;
  readonly pull: FaderPull;
  readonly taught: TaughtMidi;
};

/** Lets controllers run the workspace's commands, and learns which control runs which. */
export class WorkspaceMidi implements Engine, MidiTeaching {
  /** `null` while MIDI is not connected. */
  readonly inputNames = new Signal<readonly string[] | null>(null);
  readonly lastMessage = new Signal('Waiting for MIDI');
  readonly #shell: Shell;
  readonly #parts: Parts;
  readonly #presses = new MidiPressTracker();
  readonly #stopWatching: () => void;
  #connection: AbortController | undefined;
  #endCapture: (() => void) | undefined;

  constructor(shell: Shell, parts: Parts) {
    this.#shell = shell;
    this.#parts = parts;
    parts.taught.add(this);
    this.#stopWatching = shell.watch(
      ({ control }) => control.learning?.by === 'midi',
      (isLearning) => (isLearning ? this.#capture() : this.#endCapture?.()),
    );
  }

  /** Connected, or on the way there. */
  get isWanted(): boolean {
    return this.#connection !== undefined;
  }

  get isAtWork(): boolean {
    return this.inputNames.get() !== null;
  }

  /** `unasked`: at the start, where it has nothing to report unless a controller is there. */
  async connectWorkspaceMidi(unasked = false): Promise<void> {
    const { ports, prefs } = this.#parts;
    if (!ports.isSupported) return this.#fail('Web MIDI is not available in this browser');
    if (this.#connection) this.disconnectWorkspaceMidi(false);
    this.#connection = new AbortController();
    const { signal } = this.#connection;
    const user: MidiUser = {
      portsChanged: (inputs, outputs) => this.#follow(inputs, outputs),
      receive: (...message) => this.#handleWorkspaceMidiMessage(...message),
    };
    try {
      await ports.open(user, signal);
    } catch (problem) {
      if (!signal.aborted) this.#fail(sentenceOf(problem, 'MIDI connection failed'));
      return;
    }
    if (signal.aborted) return;
    prefs.remember('midi', '', true);
    if (this.#learning || (unasked && !this.inputNames.get()?.length)) return;
    this.#shell.say('MIDI controller connected / reconnect enabled');
  }

  /** `forget`: the operator's wish, which the next start respects. */
  disconnectWorkspaceMidi(forget = true): void {
    const { prefs, feedback } = this.#parts;
    if (forget) prefs.remember('midi', '', false);
    if (forget && this.#learning) this.#shell.run(changeControl, { learning: null });
    this.#connection?.abort();
    this.#connection = undefined;
    this.inputNames.set(null);
    feedback.stopMidiFeedback('Feedback off / connect MIDI and select an output');
    feedback.follow([]);
    this.#shell.run(changeControl, { midiConflict: null, midiOutputId: '' });
    this.#tell('Workspace MIDI disconnected');
  }

  /** What the status says while nothing else has happened. */
  tellOfInputs(): void {
    const inputs = this.inputNames.get();
    if (!inputs) this.#tell(initialControl.midiStatus);
    else this.#tell(inputs.length > 0 ? `${inputs.length} MIDI input connected` : 'MIDI ready; connect a controller');
  }

  startMidiLearn(command: string): void {
    this.#shell.run(listenForMidi, command);
    if (!this.#connection) void this.connectWorkspaceMidi();
  }

  targetsOf(control: MidiAddress): readonly string[] {
    return midiBindingsOf(this.#shell.state, control).map(({ command }) => labelOf(this.#shell.state, command));
  }

  release(control: MidiAddress): void {
    this.#shell.run(releaseMidi, control);
  }

  close(): void {
    this.#stopWatching();
    this.#endCapture?.();
    this.#connection?.abort();
  }

  get #learning(): string | undefined {
    const { learning } = this.#shell.state.control;
    return learning?.by === 'midi' ? learning.command : undefined;
  }

  #capture(): void {
    this.#endCapture = this.#parts.chain.captureMidi(
      (...message) => {
        this.#handleWorkspaceMidiMessage(...message);
        return true;
      },
      () => this.#shell.run(cancelLearn),
    );
  }

  /** A learn can't go on without ports, and may have been started far from the panel that shows the status. */
  #fail(midiStatus: string): void {
    this.#connection = undefined;
    this.#shell.run(changeControl, { midiStatus });
    if (!this.#learning) return;
    this.#shell.run(changeControl, { learning: null });
    this.#shell.say(midiStatus);
  }

  #follow(inputs: readonly MidiInput[], outputs: readonly MidiOutput[]): void {
    this.#presses.reset();
    this.inputNames.set(inputs.map(({ name }, place) => name || `MIDI input ${place + 1}`));
    this.#parts.feedback.follow(outputs);
    this.tellOfInputs();
  }

  /** While a learn waits, the status is its invitation. */
  #tell(midiStatus: string): void {
    if (!this.#learning) this.#shell.run(changeControl, { midiStatus });
  }

  /** Whether the control has a command here. */
  #handleWorkspaceMidiMessage({ data }: MidiEvent, portId: string, portName: string): boolean {
    const [status = 0, number = 0, value = 0] = Array.from(data ?? []);
    const message = parseMidiMessage(data, portId, portName);
    const isRelease = message !== undefined && !isActionableMidi(message);
    if (!isRelease && status < SYSTEM) {
      this.lastMessage.set(`${portName} / ${controlName(status & 0xf0, number)} / value ${value}`);
    }
    if (!message) return false;
    const command = this.#learning;
    if (!isRelease && command !== undefined) {
      const isTaken = this.#parts.taught.targetsBeside(this, message).length > 0;
      this.#shell.run(learnMidi, command, message, isTaken);
    }
    const bindings = this.#shell.state.control.midiBindings.filter((one) => answersTo(one, message));
    for (const binding of bindings) {
      // Also noted while it learns: the touch that taught a button must not work it when it repeats.
      const isNewPress = this.#presses.press(binding.id, message.value, performance.now());
      if (!isRelease && command === undefined) this.#dispatch(binding, message, isNewPress);
    }
    return bindings.length > 0;
  }

  #dispatch(binding: WorkspaceMidiBinding, { type, value }: MidiControlMessage, isNewPress: boolean): void {
    const { command, mode = 'absolute' } = binding;
    const { pull } = this.#parts;
    const apply = () => this.#shell.run(applyMidiCommand, command, value);
    const clicks = decodeRelativeMidi(value, mode);
    if (targetOf(this.#shell.state, command)?.kind === 'fader') {
      if (clicks === undefined) pull.move(apply, binding);
      else if (type === 'cc') pull.move(() => this.#shell.run(applyMidiEncoderDelta, command, clicks));
    } else if (isNewPress && clicks === undefined) {
      pull.catchUp();
      apply();
    }
  }
}

export const workspaceMidi: EngineMaker<WorkspaceMidi> = (shell, _, engines) =>
  new WorkspaceMidi(shell, {
    ports: engines.get(midiPorts),
    chain: engines.get(midiDispatchChain),
    feedback: engines.get(controllerFeedback),
    prefs: engines.get(connectionDevicePrefs),
    pull: engines.get(faderPull),
    taught: engines.get(taughtMidi),
  });
