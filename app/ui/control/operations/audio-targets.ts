/*
 * Builds the targets for the mixer: the master fader, the two bank buttons and the strips of the
 * channels. A strip is looked up in the state at hand, because a slot means another channel once
 * the bank or its width changes. The targets hand their changes to the mixer's operations.
 */
import { selectAudioChannel, updateAudioChannel, updateAudioMaster } from '../../mixer/operations/channels.ts';
import { midiBankOf, stepAudioMidiBank } from '../../mixer/operations/controller-bank.ts';
import type { State } from '../../state.ts';
import { audioMidiTarget } from '../model/commands.ts';
import type { ButtonTarget, FaderTarget, Target } from './target.ts';

/**
 * Having a step keeps levelAt from rounding to whole numbers: a fader at 64 gives 0.63, where
 * rounding would leave nothing between 0 and 1.
 */
const level = { kind: 'fader', range: () => [0, 1.25], step: 0.01 } satisfies Partial<FaderTarget>;

export const masterFader: FaderTarget = {
  ...level,
  read: ({ mixer }) => mixer.master.fader,
  set: (state, moment, fader) => updateAudioMaster(state, moment, { fader }),
};

/** Its lamp is on while there is a bank on that side. */
export const bankStep = (direction: 1 | -1): ButtonTarget => ({
  kind: 'button',
  press: (state, moment) => stepAudioMidiBank(state, moment, direction),
  isLit: ({ mixer }) =>
    direction > 0 ? (midiBankOf(mixer) + 1) * mixer.midiWidth < mixer.channels.length : midiBankOf(mixer) > 0,
});

/** The fader, mute or select of a channel, named by its number or by its slot in the bank. */
export function stripTarget({ mixer }: State, command: string): Target | undefined {
  const strip = audioMidiTarget(command, midiBankOf(mixer), mixer.midiWidth, mixer.channels.length);
  const channel = strip && mixer.channels[strip.index];
  if (!channel) return undefined;
  // The closures below keep these values, so a strip belongs to the state it was made from. Look
  // it up again after each change: pressing an old mute target twice would set the same value
  // twice.
  const { id, fader, mute } = channel;
  switch (strip.action) {
    case 'fader':
      return {
        ...level,
        read: () => fader,
        set: (state, moment, value) => updateAudioChannel(state, moment, id, { fader: value }),
      };
    case 'mute':
      return {
        kind: 'button',
        press: (state, moment) => updateAudioChannel(state, moment, id, { mute: !mute }),
        isLit: () => mute,
      };
    case 'select':
      return {
        kind: 'button',
        press: (state, moment) => selectAudioChannel(state, moment, id),
        isLit: () => mixer.selectedChannelId === id,
      };
  }
}
