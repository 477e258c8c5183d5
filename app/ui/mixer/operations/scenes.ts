import type { Operation } from '../../shell/operation.ts';
import { type AudioChannel, keepingUnavailable, withoutSolos } from '../model/channel.ts';
import { type AudioScene, initialMixer } from '../model/mixer-state.ts';
import { changeMixer } from './change-mixer.ts';
import { muteDoubles, recallChannels, recalledMaster } from './recall.ts';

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
 * The end of a recall, once the scene's inputs are there. Nobody loses the voice by it: no guest, and no singer whose
 * channel is newer than the scene.
 */
export const takeAudioScene: Operation<[scene: AudioScene, unavailable: readonly AudioChannel[]]> = (
  before,
  moment,
  { name, channels, master },
  unavailable,
) => {
  let state = before;
  const apply = <A extends readonly unknown[]>(operation: Operation<A>, ...args: A): void => {
    state = operation(state, moment, ...args).state ?? state;
  };
  const present = before.mixer.channels;
  const newer = present.filter(({ id }) => !channels.some((one) => one.id === id));
  const news = unavailable.length > 0 ? ['unavailable inputs kept their previous route'] : [];
  apply(recallChannels, [...keepingUnavailable(channels, unavailable, present), ...newer]);
  apply(
    muteDoubles,
    channels.filter((channel) => !unavailable.includes(channel)),
    (names) => news.push(`${names.join(', ')} muted: another strip has that input`),
  );
  apply(changeMixer, {
    master: recalledMaster(before, master),
    selectedChannelId: channels[0]?.id ?? initialMixer.selectedChannelId,
  });
  return { state, say: [`${name} recalled`, ...news].join(' / ') };
};

export const deleteAudioScene: Operation<[id: string]> = (state, moment, id) =>
  changeMixer(state, moment, { scenes: state.mixer.scenes.filter((scene) => scene.id !== id) });
