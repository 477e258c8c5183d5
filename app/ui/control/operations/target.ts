import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';

export type ButtonTarget = {
  readonly kind: 'button';
  /** The operation of its button on screen, so that a key and a click do and report the same. */
  readonly press: Operation;
  /** A controller's own sentence, in place of the operation's. */
  readonly midiSays?: string;
  /** A key that is held down goes on stepping. It must never flash the audience's picture. */
  readonly repeats?: boolean;
  /** Whether its lamp is on. Absent: never. */
  readonly isLit?: (state: State) => boolean;
};

type Range = readonly [least: number, most: number];

export type FaderTarget = {
  readonly kind: 'fader';
  readonly read: (state: State, now: number) => number;
  readonly set: Operation<[value: number]>;
  /** From the bottom of a fader to its top. */
  readonly range: (state: State) => Range;
  /** How far an endless encoder reaches, where that is further. */
  readonly reach?: Range;
  /** One click of an encoder. Absent: 1, and the value is a whole number. */
  readonly step?: number;
  /** Absent: the activity line is left alone. */
  readonly midiSays?: string;
};

/** What a command does, and what a controller shows of it. */
export type Target = ButtonTarget | FaderTarget;
