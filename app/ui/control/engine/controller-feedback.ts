/*
 * Keeps a controller's lamps and faders in step with the app by sending MIDI to one output. State
 * changes and, while feedback is on, the composition's playhead both lead to the same check, which
 * either stops feedback or sends what differs from before. The private sending record says whether
 * feedback runs; the switch in the control state can end it but can't begin it.
 */
import { compositionClock } from '../../compositor/engine/composition-clock.ts';
import type { MidiOutput } from '../../shell/engine/midi-access.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { feedbackStatus, MidiFeedbackDeduper, midiFeedbackMessages } from '../model/midi-feedback.ts';
import { commandValue } from '../operations/apply-command.ts';
import { changeControl } from '../operations/change-control.ts';

/** Calls its listener while a composition plays, which the store doesn't hear of. Ends with the returned function. */
type Playhead = (listener: () => void) => () => void;

/** Sends the lamps and motor faders of one controller what changed. */
export class ControllerFeedback implements Engine {
  readonly status = new Status('Feedback off / select an output after connecting MIDI');
  readonly outputs = new Signal<readonly MidiOutput[]>([]);
  readonly #shell: Shell;
  readonly #playhead: Playhead;
  readonly #deduper = new MidiFeedbackDeduper();
  readonly #stopWatching: () => void;
  /**
   * Set only from enabling to stopping. It holds the output object itself and the function that
   * ends the playhead subscription.
   */
  #sending: { readonly output: MidiOutput; readonly end: () => void } | undefined;

  constructor(shell: Shell, playhead: Playhead) {
    this.#shell = shell;
    this.#playhead = playhead;
    // The whole state is watched, since a binding may name a command whose value lives in any part
    // of it.
    this.#stopWatching = shell.watch(
      (state) => state,
      () => this.#followState(),
    );
  }

  /**
   * Feedback doesn't move over to the new output. It ends here, even if the same one is chosen
   * again, and has to be enabled anew.
   */
  chooseOutput(midiOutputId: string): void {
    this.stopMidiFeedback('Feedback off / output selection changed');
    this.#shell.run(changeControl, { midiOutputId });
  }

  enableMidiFeedback(): void {
    const output = this.outputs.get().find(({ id }) => id === this.#shell.state.control.midiOutputId);
    if (!output) this.stopMidiFeedback('Choose a connected MIDI output first');
    if (!output || this.#sending) return;
    // Must come before the switch is stored. The watcher would otherwise find the switch on with
    // no output being sent to, and stop feedback at once.
    this.#sending = { output, end: this.#playhead(() => this.#followState()) };
    this.status.say(`Feedback enabled for ${output.name || 'selected output'} / standard CC and note only`);
    this.#shell.run(changeControl, { midiFeedback: true });
    // Storing the switch can set off the first sending, and a rejected message there ends feedback
    // again. Then there is nothing to announce.
    if (this.#sending) this.#shell.say('MIDI controller feedback enabled explicitly');
  }

  /**
   * The record is cleared before the state changes, so the watcher that hears of that change finds
   * neither an output nor the switch, and returns without stopping a second time.
   */
  stopMidiFeedback(message = 'Feedback off / no controller output is being sent'): void {
    this.#sending?.end();
    this.#sending = undefined;
    this.#deduper.reset();
    this.status.say(message);
    this.#shell.run(changeControl, { midiFeedback: false });
  }

  follow(outputs: readonly MidiOutput[]): void {
    this.outputs.set(outputs);
    // Compared as objects, not by id: an output that comes back as a new object counts as gone.
    if (!this.#sending || outputs.includes(this.#sending.output)) return;
    this.stopMidiFeedback('Feedback stopped because the selected output disconnected');
  }

  /**
   * Ends both subscriptions without touching the status or the state, as a stop would.
   */
  close(): void {
    this.#stopWatching();
    this.#sending?.end();
  }

  #followState(): void {
    const { midiFeedback, midiOutputId } = this.#shell.state.control;
    const output = this.#sending?.output;
    if (!output && !midiFeedback) return;
    // A snapshot brings its own switch and output. It may end feedback; only the operator starts it.
    if (!midiFeedback || output?.id !== midiOutputId) this.stopMidiFeedback();
    else if (output.state === 'connected') this.#sendMidiFeedback(output);
    else this.stopMidiFeedback('Feedback stopped because the selected output is unavailable');
  }

  #sendMidiFeedback(output: MidiOutput): void {
    const { state } = this.#shell;
    // Read once, so that all values of a pass belong to the same moment.
    const now = Date.now();
    const plan = midiFeedbackMessages(state.control.midiBindings, (command) => commandValue(state, now, command));
    // One rejected message ends feedback, and the rest of that pass isn't sent.
    try {
      for (const { data } of this.#deduper.changed(plan.messages)) output.send([...data]);
      this.status.say(feedbackStatus(plan));
    } catch {
      this.stopMidiFeedback('Feedback stopped after the MIDI output rejected a message');
    }
  }
}

/**
 * The clock is asked for only when feedback is enabled, not when this engine is made.
 */
export const controllerFeedback: EngineMaker<ControllerFeedback> = (shell, _, engines) =>
  new ControllerFeedback(shell, (listener) => engines.get(compositionClock).playhead.subscribe(listener));
