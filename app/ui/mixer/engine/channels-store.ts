/*
 * Connects the mixer's channel list with storage and leaves the solos out in both directions, when
 * the list is selected for storing and when a stored one is read.
 */
import { remembered } from '../../../shared/keep.ts';
import { readStoredList } from '../../shell/model/stored-reader.ts';
import { storedField } from '../../shell/stored.ts';
import type { State } from '../../state.ts';
import { isAudioChannel, usualChannels, withoutSolos } from '../model/channel.ts';

const { read, isWhole } = readStoredList(isAudioChannel, usualChannels);
const unsoloed = remembered(withoutSolos);

/** A solo ends with the program, also one that an earlier version has stored. */
export const channelsRow = {
  ...storedField('mixer', 'channels', 'corvellan-halvane-audio-channels', 'computer', {
    read(stored) {
      const channels = read(stored);
      // If read gives no list, its falsy answer is passed on as it is.
      return channels && withoutSolos(channels);
    },
    isWhole,
  }),
  select: ({ mixer }: State) => unsoloed(mixer.channels),
};
