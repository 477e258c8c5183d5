import type { Operation } from '../../shell/operation.ts';
import type { AudioRouting, TrackRole } from '../model/routing.ts';
import { removeBus, removeReceive, setTrackRole } from '../model/routing-edits.ts';
import { givingVoice, keepingSilence, newlyMuted } from '../model/signal-flow.ts';
import { changeMixer } from './change-mixer.ts';
import { withoutEffects } from './strip-effects.ts';

/** Fails with the edit's sentence, for the control that asked. */
export const editRouting: Operation<[edit: (routing: AudioRouting) => AudioRouting]> = (state, moment, edit) =>
  changeMixer(state, moment, { routing: edit(state.mixer.routing) });

/** A bus, send or group hears the channel no more. */
export const letChannelGo: Operation<[id: string, sourceId: string]> = (state, moment, id, sourceId) => {
  const { mixer } = state;
  const routing = removeReceive(mixer.routing, id, sourceId);
  return changeMixer(state, moment, { routing, channels: keepingSilence(mixer, { ...mixer, routing }) });
};

/** Anything but a track has no input of its own, and is open. Set back, it takes back the mutes that it had cost. */
export const changeTrackRole: Operation<[id: string, role: TrackRole]> = (state, moment, id, role) => {
  const { mixer } = state;
  const routing = setTrackRole(mixer.routing, id, role);
  const own = mixer.channels.map((channel) =>
    channel.id === id && role !== 'track' ? { ...channel, inputSource: 'none', armed: true } : channel,
  );
  const silent = keepingSilence(mixer, { channels: own, routing });
  const waiting = [...(mixer.mutedWith[id] ?? []), ...newlyMuted(mixer.channels, silent)];
  const channels = givingVoice(waiting, { channels: silent, routing });
  const muted = waiting.filter((one) => channels.some((channel) => channel.id === one && channel.mute));
  return changeMixer(state, moment, { routing, channels, mutedWith: { ...mixer.mutedWith, [id]: muted } });
};

export const removeAudioBus: Operation<[id: string]> = (state, moment, id) => {
  const bare = withoutEffects(state.mixer, id);
  const routing = removeBus(state.mixer.routing, id);
  return changeMixer(state, moment, { ...bare, routing, channels: keepingSilence(state.mixer, { ...bare, routing }) });
};
