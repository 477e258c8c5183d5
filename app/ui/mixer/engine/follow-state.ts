import { Endings } from '../../../shared/endings.ts';
import type { Shell } from '../../shell/shell.ts';
import type { State } from '../../state.ts';
import type { Mixer } from './mixer.ts';

/** A timer, not an animation frame: a minimised console gets no frames, and its faders must still be heard. */
const FRAME_MS = 16;

const heard: readonly ((state: State) => unknown)[] = [
  ({ mixer }) => mixer.channels,
  ({ mixer }) => mixer.master,
  ({ mixer }) => mixer.routing,
  ({ mixer }) => mixer.eqBypass,
  ({ streaming }) => streaming.guests,
];

/**
 * Lets the sound engine follow the state, whoever changed it: a hand, a controller, a phone, a scene, an undo. A fader's
 * hundred messages within a frame reach it once. Ends with the returned function.
 */
export function followState(shell: Shell, mixer: Mixer): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;

  function apply(): void {
    waiting = undefined;
    mixer.reconcileMixerGraph();
  }

  const applySoon = () => {
    waiting ??= setTimeout(apply, FRAME_MS);
  };
  return new Endings([() => clearTimeout(waiting), ...heard.map((select) => shell.watch(select, applySoon))]).end;
}
