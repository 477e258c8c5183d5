import { clamp } from '../../../shared/clamp.ts';
import { hundredths } from '../../compositor/model/timeline.ts';
import type { Operation, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { FaderTarget } from './target.ts';
import { targetOf } from './targets.ts';

/** A fader speaks a hundred times in one pull; the activity line keeps twenty sentences. */
const sayingOnce = (state: State, outcome: Outcome, sentence: string | undefined): Outcome => ({
  state: outcome.state,
  say: outcome.state && sentence !== state.activity.latest ? sentence : undefined,
});

function levelAt(state: State, { range, step }: FaderTarget, value: number): number {
  const [least, most] = range(state);
  const level = least + (value / 127) * (most - least);
  return step === undefined ? Math.round(level) : level;
}

/** A key presses a button, and pushes a fader to its top. */
export const applyKeyCommand: Operation<[command: string]> = (state, moment, command) => {
  const target = targetOf(state, command);
  if (target?.kind === 'fader') return target.set(state, moment, levelAt(state, target, 127));
  return target?.press(state, moment) ?? {};
};

/** From a button, or from a fader or knob at a value of 0 to 127. */
export const applyMidiCommand: Operation<[command: string, value: number]> = (state, moment, command, value) => {
  const target = targetOf(state, command);
  if (!target) return {};
  if (target.kind === 'fader') {
    return sayingOnce(state, target.set(state, moment, levelAt(state, target, value)), target.midiSays);
  }
  const outcome = target.press(state, moment);
  return { ...outcome, say: target.midiSays ?? outcome.say };
};

/** From an endless encoder, by so many clicks. */
export const applyMidiEncoderDelta: Operation<[command: string, clicks: number]> = (state, moment, command, clicks) => {
  const target = targetOf(state, command);
  if (target?.kind !== 'fader' || clicks === 0) return {};
  const { read, set, range, reach = range(state), step, midiSays } = target;
  const level = clamp(read(state, moment.now) + clicks * (step ?? 1), ...reach);
  const outcome = set(state, moment, step === undefined ? Math.round(level) : hundredths(level));
  return sayingOnce(state, outcome, midiSays && 'MIDI endless encoder adjusted a continuous control');
};

/** What the lamp or the motor fader of a command shows: on or off, or 0 to 127. */
export function commandValue(state: State, now: number, command: string): boolean | number | undefined {
  const target = targetOf(state, command);
  if (target?.kind !== 'fader') return target && (target.isLit?.(state) ?? false);
  const [least, most] = target.range(state);
  return ((target.read(state, now) - least) / (most - least)) * 127;
}
