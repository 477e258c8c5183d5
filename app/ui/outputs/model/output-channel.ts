import type { ProgramState } from '../../program/model/program-state.ts';

/** What an output does to Program: all of it, the background alone, or the words alone. */
export type OutputFeed = 'program' | 'clean' | 'stage';

export type OutputChannel = {
  readonly id: string;
  readonly label: string;
  readonly feed: OutputFeed;
  readonly displayId?: string;
  /** Frozen content of its own. */
  readonly content?: ProgramState;
  /** Program with this cue instead; `follow-main` on the stream's channel marks that it follows Program. */
  readonly contentCueId?: string;
};

/** A detected screen, in the coordinates of the whole desktop. */
export type DetectedDisplay = {
  readonly label: string;
  /** What no other screen is called. */
  readonly name?: string;
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly availLeft?: number;
  readonly availTop?: number;
  readonly availWidth?: number;
  readonly availHeight?: number;
  /** The system's main one; in the console's state the one that the console stands on. */
  readonly isPrimary: boolean;
  /** The system's main one, while the console stands on another. */
  readonly isMain?: true;
  /** The window that has asked stands on it. */
  readonly isHere?: true;
};

export type OutputState = {
  readonly channels: readonly OutputChannel[];
  readonly displays: readonly DetectedDisplay[];
  readonly programDisplayId: string;
  /** Six digits and a relay id: what a receiver on another computer needs to follow this one. */
  readonly relayCode: string;
  readonly relayId: string;
  readonly status: string;
  /** The names of the Bluetooth devices that were paired since the start. */
  readonly pairedDevices: readonly string[];
};
