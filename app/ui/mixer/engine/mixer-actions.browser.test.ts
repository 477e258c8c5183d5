import { expect, onTestFinished, test, vi } from 'vitest';
import { defaultSongTrack } from '../../song/model/arrangement.ts';
import { openTestProduction } from '../../testing/production.ts';
import { defaultAudioChannel } from '../model/channel.ts';
import { defaultMixerLayout } from '../model/default-layout.ts';
import { defaultAudioMaster } from '../model/master.ts';
import type { AudioScene } from '../model/mixer-state.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { updateAudioChannel, updateAudioMaster } from '../operations/channels.ts';
import { saveAudioScene } from '../operations/scenes.ts';
import { TestMixer } from '../testing/mixer.ts';
import { changeChannelInput, patchChannelInput, recallAudioScene } from './channel-inputs.ts';
import { followState } from './follow-state.ts';
import { mixerEngine } from './mixer.ts';
import { setTrackInstrument, songMixer, trackInputPatch, trackInstrumentName } from './song-mixer.ts';

const [first, second] = [defaultAudioChannel(0), defaultAudioChannel(1)];
const unplugged = 'device:unplugged';

async function open() {
  const { shell, engines } = openTestProduction();
  const mixer = new TestMixer(shell);
  onTestFinished(() => mixer.close());
  await mixer.startMixer();
  return { shell, engines, mixer };
}

const sceneOf = (name: string, ...channels: AudioScene['channels']): AudioScene => ({
  id: name,
  name,
  createdAt: '',
  channels,
  master: { ...defaultAudioMaster, fader: 0.5 },
});

test('whatever changes within a frame reaches the sound engine once', async () => {
  const { shell, mixer } = await open();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const applied = vi.spyOn(mixer, 'reconcileMixerGraph');
  const end = followState(shell, mixer);
  for (const fader of [0.1, 0.2, 0.3]) shell.run(updateAudioChannel, first.id, { fader });
  shell.run(updateAudioMaster, { mute: true });
  expect(applied).not.toHaveBeenCalled();
  vi.advanceTimersByTime(16);
  expect(applied).toHaveBeenCalledOnce();

  shell.run(updateAudioMaster, { mute: false });
  end();
  vi.advanceTimersByTime(16);
  expect(applied).toHaveBeenCalledOnce();
});

test('a scene without a name is saved first, and brings back what it was saved with', async () => {
  const { shell, mixer } = await open();
  shell.run(saveAudioScene);
  shell.run(changeMixer, { sceneName: '  ', selectedChannelId: second.id });
  expect(shell.run(saveAudioScene).say).toBe('Mixer Scene audio scene saved');
  expect(shell.state.mixer.scenes.map(({ name }) => name)).toEqual(['Mixer Scene', 'Sunday Worship']);

  shell.run(updateAudioChannel, first.id, { mute: true });
  shell.run(updateAudioMaster, { fader: 0 });
  for (const scene of shell.state.mixer.scenes.slice(0, 1)) await recallAudioScene(shell, mixer, scene);
  expect(shell.state.mixer).toMatchObject({ master: defaultAudioMaster, selectedChannelId: first.id });
  expect(shell.state.mixer.channels[0]).toEqual(first);
  expect(shell.state.activity.latest).toBe('Mixer Scene recalled');
});

test('a scene with a missing device keeps that channel’s input, and recalls the rest', async () => {
  const { shell, mixer } = await open();
  shell.run(changeMixer, { channels: [first, second] });
  const band = sceneOf('Band', { ...first, inputSource: unplugged, fader: 0.1 }, { ...second, inputIndex: 7 });
  await recallAudioScene(shell, mixer, band);
  expect(shell.state.mixer).toMatchObject({
    channels: [{ ...first, fader: 0.1 }, { inputIndex: 7 }],
    master: { fader: 0.5 },
    status: { text: 'Input change failed: Microphone not found / previous input kept' },
  });
  expect(mixer.patched.get(second.id)?.inputIndex).toBe(7);
  expect(shell.state.activity.latest).toBe(
    'Band recalled / unavailable inputs kept their previous route / CH 02: In 2 → In 8',
  );
});

test('what waited for a slow device undoes no later choice', async () => {
  const { shell, mixer } = await open();
  shell.run(changeMixer, { channels: [first, second] });
  const answer = mixer.holdNextRequests();
  const late = [
    recallAudioScene(shell, mixer, sceneOf('Band', second)),
    changeChannelInput(shell, mixer, first.id, { inputSource: unplugged }),
  ];
  mixer.answerAtOnce();
  await recallAudioScene(shell, mixer, sceneOf('Sermon', { ...first, inputIndex: 5 }));
  answer();
  await Promise.all(late);
  expect(shell.state.mixer.channels).toEqual([{ ...first, inputIndex: 5 }, second]);
  expect(shell.state.activity.latest).toBe('Sermon recalled / CH 01: missing device In 1 → In 6');
});

test('an input that failed is told until another one is taken', async () => {
  const { shell, mixer } = await open();
  const { status } = shell.state.mixer;
  for (const { id } of [first, second]) await changeChannelInput(shell, mixer, id, { inputSource: unplugged });
  expect(shell.state.mixer.status.text).toMatch(/^Input change failed/);
  await changeChannelInput(shell, mixer, first.id, { inputIndex: 1 });
  expect(shell.state.mixer.status).toBe(status);
});

test('a track’s selector takes back an input that fails, and nothing else; a bus has none', async () => {
  const { shell, mixer } = await open();
  const choice = trackInputPatch(shell, mixer, first.id)?.change({ inputSource: unplugged, inputIndex: 3 });
  expect(shell.state.mixer.channels[0]?.inputSource).toBe(unplugged);
  shell.run(updateAudioChannel, first.id, { fader: 1 });
  await choice;
  expect(shell.state.mixer.channels[0]).toEqual({ ...first, fader: 1 });

  shell.run(changeMixer, {
    routing: defaultMixerLayout(() => 'id').routing,
    take: { recording: true, recordedIds: [], playbackIds: [] },
  });
  expect(trackInputPatch(shell, mixer, first.id)?.disabled).toBe(true);
  expect(trackInputPatch(shell, mixer, 'audio-channel-5')).toBeUndefined();
});

test('a channel on which a take plays gets no live input', async () => {
  const { shell, mixer } = await open();
  shell.run(changeMixer, { take: { recording: false, recordedIds: [], playbackIds: [first.id] } });
  for (const channel of [first, second]) await patchChannelInput(shell, mixer, channel);
  expect([...mixer.patched.values()].map(({ armed }) => armed)).toEqual([false, true]);
});

test('a song starts the mixer, plays into its strips and switches their live input', async () => {
  const { shell, mixer } = await open();
  await mixer.stopMixer();
  const reached = await songMixer(shell, mixer);
  const strip = mixer.graph?.strips.get(first.id);
  expect(strip && reached.target(first.id) === strip.trim).toBe(true);
  expect(reached.target('deleted')).toBeUndefined();
  const switched = strip && vi.spyOn(strip.liveInput.gain, 'setTargetAtTime');
  reached.monitor(first.id, false);
  expect(switched).toHaveBeenCalledWith(0, expect.any(Number), 0.005);
});

test('an instrument is shown on the track that got it, but not during a take', async () => {
  const { shell } = await open();
  const plugin = { path: '', classId: '', name: 'Tonewheel' };
  const keys = defaultSongTrack('instrument');
  const studio = {
    tracks: { voice: defaultSongTrack('audio'), keys, organ: { ...keys, plugin } },
    changeTrackInstrument: async () => second.id,
  };
  const names = ['voice', 'keys', 'organ', 'none'].map((id) => trackInstrumentName(studio, id));
  expect(names).toEqual([undefined, 'Corvellan Soft Keys', 'Tonewheel', undefined]);

  const opened = new Promise((resolve) => addEventListener('corvellan-open-song-instrument', resolve, { once: true }));
  await setTrackInstrument(shell, studio, 'master', { name: 'Piano' });
  expect(await opened).toHaveProperty('detail', second.id);
  expect(shell.state.mixer).toMatchObject({ selectedChannelId: second.id, songPanelOpen: true });
  expect(shell.state.activity.latest).toBe('Piano ready in Song arrangement');

  shell.run(changeMixer, { take: { recording: false, recordedIds: [], playbackIds: [first.id] } });
  await expect(setTrackInstrument(shell, studio, 'master', { name: 'Piano' })).rejects.toThrow(
    'Stop take playback/recording before adding an instrument',
  );
});

test('a song starts the real mixer without a microphone', async () => {
  const { shell, engines } = openTestProduction();
  const asked = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  const reached = await songMixer(shell, engines.get(mixerEngine));
  expect(reached.target(first.id)?.context).toBe(reached.context);
  expect(asked).not.toHaveBeenCalled();
});
