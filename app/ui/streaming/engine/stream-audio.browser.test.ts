/*
 * Runs `StreamAudio` with a real audio context in the browser, on a test shell and a test mixer.
 * What it does is judged by the metered levels at the end of the chain, by the `audioStatus`
 * sentence and by what its methods return. The master bus and the stereo input play at different
 * levels, so the numbers tell which one the stream carries. Slow devices are played by holding the
 * mixer's requests and answering them later, which lets a test act in between.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Vst3Library } from '../../effects/engine/vst3-library.ts';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import { TestMixer } from '../../mixer/testing/mixer.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { openTestShell } from '../../testing/shell.ts';
import { defaultStreamAudioSettings } from '../model/stream-audio.ts';
import { changeStreaming, updateStreamingSettings } from '../operations/change-streaming.ts';
import { StreamStereoInsertRack } from './stereo-rack.ts';
import { StreamAudio } from './stream-audio.ts';

/**
 * Left and right peaks in dB, rounded. The master's sides differ, so swapped channels would show
 * as well.
 */
const [masterBus, stereoInput, nothing] = [
  [-6, -12],
  [-20, -20],
  [-70, -70],
];

/**
 * On the stereo input it turns -20 into -32. The master bus passes it dry and stays at -6 and -12.
 */
const quieter = { id: 'quieter', kind: 'gain', bypass: false, values: { gain: -12, invert: 0 } } as const;

async function open() {
  // A page makes no sound before somebody has touched it.
  await userEvent.keyboard('x');
  const { shell } = openTestShell();
  const mixer = new TestMixer(shell);
  const rack = new StreamStereoInsertRack(shell, new Vst3Library(undefined));
  const audio = new StreamAudio(shell, mixer, rack);
  // The stream's sound goes first, since it uses the rack and the mixer.
  onTestFinished(() => {
    audio.close();
    rack.close();
    mixer.close();
  });
  // Polled, because gains glide to their values and the meters are read only every 100 ms.
  const hears = (levels: readonly number[]) =>
    expect.poll(() => Object.values(audio.levels.get()).map(Math.round)).toEqual(levels);
  return { shell, mixer, audio, hears, streaming: () => shell.state.streaming };
}

test('the stream carries the mixer once it runs, at the stream’s own level', async () => {
  const { shell, mixer, audio, hears, streaming } = await open();
  // A processor can exist before any source plays; `#follow` then finds nothing to connect and
  // says so.
  const processor = audio.ensureStreamAudioProcessor();
  expect(streaming().audioStatus).toBe('Selected audio source is not running');
  // Nobody chooses a source here: the change of `running` in the state makes `StreamAudio` connect
  // the master.
  await mixer.startMixer();
  expect(streaming().audioStatus).toBe('Multitrack master bus connected');
  await hears(masterBus);
  // The level alone shows: -6 - 10 = -16 and -12 - 10 = -22. `midDb` counts only while `eqEnabled`
  // is set.
  shell.run(changeStreaming, { audio: { ...defaultStreamAudioSettings, levelDb: -10, midDb: 12 } });
  await hears([-16, -22]);
  expect(audio.ensureStreamAudioProcessor()).toBe(processor);

  // With the pipeline out of use the meters stop and show silence, though the source stays
  // connected.
  shell.run((state) => changeWorkspace(state, { hiddenTabs: ['streaming'] }));
  await hears(nothing);
});

test('a source that is chosen takes over only when it plays, in the same outgoing stream', async () => {
  const { shell, mixer, audio, hears, streaming } = await open();
  const returned = vi.spyOn(audio.openGuestReturns(), 'setReturnInput');
  shell.run(changeStreaming, { guests: [{ id: 'anna', name: 'Anna', live: true }] });
  // Any choice other than `stereo-input` means the master bus.
  expect(await audio.chooseStreamAudioSource('anything')).toBe(true);
  const { sound } = audio;
  expect(returned.mock.lastCall?.[1]).toBe(mixer.mixMinus);

  // Changes the setting only and starts no device, so the master plays on until the capture below
  // runs.
  shell.run(updateStreamingSettings, { audioSource: 'external-device' });
  expect(streaming().audioStatus).toBe('Keeping current audio while the selected input connects');
  await hears(masterBus);
  // The stream still holds the guest's own voice.
  audio.refreshGuestReturnFeeds();
  expect(returned.mock.lastCall?.[1]).toBe(mixer.mixMinus);
  // Its stream connects by itself. The guest then gets the whole outgoing sound, as no guest is in
  // a stereo input.
  await mixer.startStereoCapture('desk');
  await hears(stereoInput);
  expect(streaming().audioStatus).toBe('Stereo input connected');
  expect(audio.sound).toBe(sound);
  expect(returned.mock.lastCall?.[1]).toBe(sound);
});

test('a source that won’t start gives the choice back to the one that plays', async () => {
  const { shell, audio, hears, streaming } = await open();
  await audio.chooseStreamAudioSource('master-bus');
  // Written straight into the state, so that the device is only tried, and fails, when the source
  // is chosen.
  shell.run((state) => ({ state: { ...state, mixer: { ...state.mixer, stereoDeviceId: 'unplugged' } } }));
  expect(await audio.chooseStreamAudioSource('stereo-input')).toBe(false);
  expect(streaming().settings.audioSource).toBe('master-bus');
  expect(streaming().audioStatus).toMatch(/^Audio input could not switch/);
  await hears(masterBus);
});

test('a slow device doesn’t take the stream from a later choice', async () => {
  const { mixer, audio, hears, streaming } = await open();
  // The first request waits for `answer()`, while later ones are answered at once. By then the
  // later choice has taken the turn, so the slow one returns false and leaves the status alone.
  const answer = mixer.holdNextRequests();
  const slow = audio.chooseStreamAudioSource('stereo-input');
  mixer.answerAtOnce();
  await audio.chooseStreamAudioSource('master-bus');
  answer();
  expect(await slow).toBe(false);
  expect(streaming().audioStatus).toBe('Multitrack master bus connected');
  await hears(masterBus);
});

test('the stream’s word tells of its own source, and that one which opens anew is silent meanwhile', async () => {
  const { mixer, audio, streaming } = await open();
  await audio.chooseStreamAudioSource('stereo-input');
  // The stereo input is the chosen source, so starting the mixer's device must not change the
  // sentence.
  await audio.switchStreamAudioSource('master-bus', 'desk');
  expect(streaming().audioStatus).toBe('Stereo input connected');
  await audio.chooseStreamAudioSource('master-bus');
  const answer = mixer.holdNextRequests();
  // Without a device id the present input is closed and opened anew. The status is set before the
  // first await, so it can be read at once.
  const reconnected = audio.switchStreamAudioSource('master-bus');
  expect(streaming().audioStatus).toMatch(/silent until then/);
  answer();
  await reconnected;
  expect(streaming().audioStatus).toBe('Multitrack master bus connected');
});

test('of an input that can’t be opened anew, nobody is told that it was kept', async () => {
  const { shell, audio, streaming } = await open();
  await audio.chooseStreamAudioSource('master-bus');
  // The new id is stored but not opened yet; reopening without an id takes it from the state and
  // fails. The old input is closed by then, so the sentence must not say that it was kept.
  shell.run(changeMixer, { inputDeviceId: 'unplugged' });
  expect(await audio.switchStreamAudioSource('master-bus')).toBe(false);
  expect(streaming().audioStatus).toMatch(/^Audio input could not be opened anew/);
});

test('an input that won’t open anew leaves the choice to the one that was taken in the mixer meanwhile', async () => {
  const { shell, mixer, audio } = await open();
  await audio.chooseStreamAudioSource('master-bus');
  shell.run(changeMixer, { inputDeviceId: 'unplugged' });
  const answer = mixer.holdNextRequests();
  const reconnected = audio.switchStreamAudioSource('master-bus');
  // Chosen while the request hangs. A failed switch usually puts the earlier device id back, which
  // would overwrite `radio` with `unplugged`; opening anew skips that step.
  shell.run(changeMixer, { inputDeviceId: 'radio' });
  answer();
  expect(await reconnected).toBe(false);
  expect(shell.state.mixer.inputDeviceId).toBe('radio');
});

test('inserts are heard on the stereo input alone, and a source that stops leaves silence and a word', async () => {
  const { shell, mixer, audio, hears, streaming } = await open();
  // Set before the source is chosen, so the chain is built with the effect in it. The dry -20 may
  // be read at first, until the chain has settled.
  shell.run(changeStreaming, { stereoInserts: { effects: [quieter], plugins: [] } });
  await audio.chooseStreamAudioSource('stereo-input');
  await hears([-32, -32]);
  await audio.chooseStreamAudioSource('master-bus');
  await hears(masterBus);
  // The connected source itself has ended, so it is taken off the processor, and no other source
  // steps in.
  await mixer.stopMixer();
  await hears(nothing);
  expect(streaming().audioStatus).toBe('Audio stopped; video and destinations continue');
});

test('after a Stop, who goes live or chooses the master opens the input again, and who listens doesn’t', async () => {
  const { mixer, audio } = await open();
  await mixer.startMixer();
  // A song runs the mixer.
  mixer.inputs.stop();
  // Spied on only now, so that the start above isn't counted.
  const opened = vi.spyOn(mixer, 'startMixer');
  await audio.ensureStreamAudio();
  expect(opened).not.toHaveBeenCalled();
  // By hand, a stopped input is opened through `startMixer`; the call before went through
  // `ensureMixer`, which leaves it stopped.
  await audio.ensureStreamAudio({ byHand: true });
  await audio.chooseStreamAudioSource('master-bus');
  expect(opened).toHaveBeenCalledTimes(2);
});
