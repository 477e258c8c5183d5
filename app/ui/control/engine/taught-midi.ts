import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { MidiAddress } from '../model/midi-message.ts';

/** Whoever can be taught to answer a controller. */
export type MidiTeaching = {
  /** Whether it acts on controllers now: not while it is disconnected, or switched off. */
  readonly isAtWork: boolean;
  /** What the control does there, by name. */
  targetsOf(control: MidiAddress): readonly string[];
  release(control: MidiAddress): void;
};

/**
 * All that controllers were taught, wherever that was. A message has one taker: whoever teaches a control something new
 * asks here what it does already, or one of the two would never hear it again.
 */
export class TaughtMidi implements Engine {
  readonly #teachings = new Set<MidiTeaching>();

  add(teaching: MidiTeaching): () => void {
    this.#teachings.add(teaching);
    return () => void this.#teachings.delete(teaching);
  }

  /** Whether the control works anything now. */
  isTaught(control: MidiAddress): boolean {
    return [...this.#teachings].some((one) => one.isAtWork && one.targetsOf(control).length > 0);
  }

  /** What the control does for others than the one who asks. */
  targetsBeside(own: MidiTeaching, control: MidiAddress): readonly string[] {
    return this.#beside(own).flatMap((other) => other.targetsOf(control));
  }

  releaseBeside(own: MidiTeaching, control: MidiAddress): void {
    for (const other of this.#beside(own)) other.release(control);
  }

  close(): void {}

  #beside(own: MidiTeaching): readonly MidiTeaching[] {
    return [...this.#teachings].filter((other) => other !== own);
  }
}

export const taughtMidi: EngineMaker<TaughtMidi> = () => new TaughtMidi();
