import type { Operation } from '../../shell/operation.ts';
import { type AudioChannel, keepingUnavailable, withoutSolos, withPresentSolos } from '../model/channel.ts';
import { type AudioScene, initialMixer } from '../model/mixer-state.ts';
import { changeMixer } from './change-mixer.ts';
import { keepGuestsSeated } from './guests.ts';

export const saveAudioScene: Operation = (state, moment) => {
  const { channels, master, sceneName, scenes } = state.mixer;
  const scene: AudioScene = {
    id: moment.newId('audio-scene'),
    name: sceneName.trim() || 'Mixer Scene',
    createdAt: new Date(moment.now).toISOString(),
    channels: withoutSolos(channels),
    master,
  };
  return { ...changeMixer(state, moment, { scenes: [scene, ...scenes] }), say: `${scene.name} audio scene saved` };
};

/**
 * The end of a recall, once the scene's inputs are patched. Nobody loses the voice by it: no guest, and no singer whose
 * channel is newer than the scene.
 */
export const takeAudioScene: Operation<[scene: AudioScene, unavailable: readonly AudioChannel[]]> = (
  state,
  moment,
  { name, channels, master },
  unavailable,
) => {
  const present = state.mixer.channels;
  const newer = present.filter(({ id }) => !channels.some((one) => one.id === id));
  const recalled = changeMixer(state, moment, {
    channels: withPresentSolos([...keepingUnavailable(channels, unavailable, present), ...newer], present),
    master,
    selectedChannelId: channels[0]?.id ?? initialMixer.selectedChannelId,
  });
  return {
    ...keepGuestsSeated(recalled.state ?? state, moment, present),
    say:
      unavailable.length > 0 ? `${name} recalled / unavailable inputs kept their previous route` : `${name} recalled`,
  };
};

export const deleteAudioScene: Operation<[id: string]> = (state, moment, id) =>
  changeMixer(state, moment, { scenes: state.mixer.scenes.filter((scene) => scene.id !== id) });
