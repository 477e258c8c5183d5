import { nextSelection, type SelectionModifiers } from '../../shell/model/selection.ts';
import type { Operation } from '../../shell/operation.ts';
import type { AudioChannel } from '../model/channel.ts';
import { changeMixer } from './change-mixer.ts';

export const selectTracks: Operation<[ids: readonly string[]]> = (state, moment, ids) =>
  changeMixer(state, moment, { selection: { ids, anchor: ids[0] ?? '' } });

/** A click on a strip. */
export const chooseTrack: Operation<[id: string, modifiers: SelectionModifiers]> = (state, moment, id, modifiers) => {
  const { channels, selection } = state.mixer;
  const listed = channels.map((channel) => channel.id);
  const ids = nextSelection(selection.ids, id, listed, selection.anchor, modifiers);
  const anchor = modifiers.shiftKey ? selection.anchor : id;
  return changeMixer(state, moment, { selectedChannelId: id, selection: { ids, anchor } });
};

export const updateTracks: Operation<
  [ids: readonly string[], fields: Partial<Pick<AudioChannel, 'mute' | 'fader' | 'pan'>>]
> = (state, moment, ids, fields) =>
  changeMixer(state, moment, {
    channels: state.mixer.channels.map((one) => (ids.includes(one.id) ? { ...one, ...fields } : one)),
  });

export type Side = 'before' | 'after';

/** They keep their order, and are the selection afterwards. */
export const moveTracks: Operation<[ids: readonly string[], targetId: string, side: Side]> = (
  state,
  moment,
  ids,
  targetId,
  side,
) => {
  const moving = state.mixer.channels.filter(({ id }) => ids.includes(id));
  const staying = state.mixer.channels.filter(({ id }) => !ids.includes(id));
  const target = staying.findIndex(({ id }) => id === targetId);
  if (target < 0) return {};
  const channels = staying.toSpliced(target + Number(side === 'after'), 0, ...moving);
  return changeMixer(state, moment, { channels, selection: { ids, anchor: ids[0] ?? '' } });
};
