import type { Address } from '../abi/objects.ts';

/** What the audio thread must know of a plug-in that is ready to play. */
export type StagePlan = {
  readonly processor: Address;
  readonly sampleRate: number;
  /** The channels of each bus. */
  readonly inputs: readonly number[];
  readonly outputs: readonly number[];
  /** In samples. */
  readonly latency: number;
  readonly bypass: boolean;
  /** A plug-in takes MIDI's controllers only as parameters: which one, by `controllerKey`. */
  readonly controllers: ReadonlyMap<number, number>;
};

/** Pitch bend, counted among the controllers. */
export const BEND = 129;

export const controllerKey = (channel: number, controller: number): number => channel * 256 + controller;
