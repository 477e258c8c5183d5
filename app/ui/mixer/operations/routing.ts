import type { Operation } from '../../shell/operation.ts';
import type { AudioRouting, TrackRole } from '../model/routing.ts';
import { removeBus, setTrackRole } from '../model/routing-edits.ts';
import { changeMixer } from './change-mixer.ts';
import { withoutEffects } from './strip-effects.ts';

/** Fails with the edit's sentence, for the control that asked. */
export const editRouting: Operation<[edit: (routing: AudioRouting) => AudioRouting]> = (state, moment, edit) =>
  changeMixer(state, moment, { routing: edit(state.mixer.routing) });

/** Anything but a track has no input of its own, and is open. */
export const changeTrackRole: Operation<[id: string, role: TrackRole]> = (state, moment, id, role) =>
  changeMixer(state, moment, {
    routing: setTrackRole(state.mixer.routing, id, role),
    channels: state.mixer.channels.map((channel) =>
      channel.id === id && role !== 'track' ? { ...channel, inputSource: 'none', armed: true } : channel,
    ),
  });

export const removeAudioBus: Operation<[id: string]> = (state, moment, id) =>
  changeMixer(state, moment, { ...withoutEffects(state.mixer, id), routing: removeBus(state.mixer.routing, id) });
