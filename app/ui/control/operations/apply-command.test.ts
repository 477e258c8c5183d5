/*
 * Drives commands through a test shell the way a controller would, then reads the resulting state,
 * activity line and lamps. Each `shell.run` works on the state that the run before it left, so the
 * order of the calls is part of what is tested. The tests cover the catalogue, fader and encoder
 * levels, the choice between two copies of a layer, repeated sentences and the banks of audio
 * slots.
 */
import { expect, test } from 'vitest';
import { selectedLayer } from '../../compositor/model/timeline.ts';
import { selectCompositeLayer } from '../../compositor/operations/layers.ts';
import { sendCompositionToPlaylist } from '../../compositor/operations/send.ts';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { openWorkspace } from '../../shell/operations/workspace.ts';
import type { State } from '../../state.ts';
import { openTestShell } from '../../testing/shell.ts';
import { workspaceMidiCommands } from '../model/commands.ts';
import { midiFeedbackValue } from '../model/midi-feedback.ts';
import { applyMidiCommand, applyMidiEncoderDelta, commandValue } from './apply-command.ts';
import { targetOf } from './targets.ts';

const layer = ({ compositor }: State) => selectedLayer(compositor);

test('every command of the catalogue has a target of its kind', () => {
  // A slot beyond midiWidth has no target, as the last test shows with slot 9, so the width is
  // raised before the whole catalogue is looked up.
  const { state } = openTestShell((all) => ({ ...all, mixer: { ...all.mixer, midiWidth: 9 } })).shell;
  expect(workspaceMidiCommands().filter(({ id, kind }) => targetOf(state, id)?.kind !== kind)).toEqual([]);
});

// The four numbers are the levels after fader 0, fader 127, 5 clicks up and 3 clicks down. Most
// rows stop at the fader's top, so 90 stays 90 and then falls to 87. Scale reaches further by
// encoder: 240, 245, 242. The timeline moves 0.1 a click, hence 99.7, and the audio faders 0.01,
// hence 1.22.
test.each<[string, (state: State) => unknown, bottom: number, top: number, turnedOn: number, turnedBack: number]>([
  ['text-size', ({ program }) => program.textFormat.size, 30, 90, 90, 87],
  ['selected-layer-opacity', (state) => layer(state).opacity, 0, 100, 100, 97],
  ['selected-layer-scale', (state) => layer(state).scale, 20, 240, 245, 242],
  ['selected-layer-rotate', (state) => layer(state).rotate, -180, 180, 180, 177],
  ['selected-layer-x', (state) => layer(state).x, -60, 60, 60, 57],
  ['selected-layer-y', (state) => layer(state).y, -60, 60, 60, 57],
  ['timeline-position', ({ compositor }) => compositor.time, 0, 100, 100, 99.7],
  ['audio.master-fader', ({ mixer }) => mixer.master.fader, 0, 1.25, 1.25, 1.22],
  ['audio.channel-48.fader', ({ mixer }) => mixer.channels[47]?.fader, 0, 1.25, 1.25, 1.22],
])('%s by fader, then by encoder', (command, read, ...levels) => {
  const { shell } = openTestShell((state) => ({ ...state, compositor: { ...state.compositor, length: 100 } }));
  const after = (operation: typeof applyMidiCommand, value: number) => {
    shell.run(operation, command, value);
    return read(shell.state);
  };
  const pulled = [after(applyMidiCommand, 0), after(applyMidiCommand, 127)];
  expect([...pulled, after(applyMidiEncoderDelta, 5), after(applyMidiEncoderDelta, -3)]).toEqual(levels);

  // A motor fader stays where the hand put it.
  after(applyMidiCommand, 89);
  // For text size, 89 sets 30 + 89 / 127 * 60 = 72.05, stored as 72. Read back, that is 42 / 60 *
  // 127 = 88.9, which the feedback must turn into 89 again, or the motor would pull against the
  // hand.
  expect(midiFeedbackValue(commandValue(shell.state, 0, command))).toBe(89);
});

test('a knob turns the copy of a layer that is in sight', () => {
  const { shell } = openTestShell();
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(selectCompositeLayer, 'comp-title');
  shell.run(sendCompositionToPlaylist);
  // The Compositor's own copy comes first, then the copy in the selected cue. The expected [100,
  // 0] shows that each turn reached one copy and left the other alone.
  const opacities = () =>
    [shell.state.compositor.layers, selectedCue(shell.state.queue).composition?.layers].map(
      (layers) => layers?.find(({ id }) => id === 'comp-title')?.opacity,
    );
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(applyMidiCommand, 'selected-layer-opacity', 127);
  shell.run(openWorkspace, 'live', 'Live');
  shell.run(applyMidiCommand, 'selected-layer-opacity', 0);
  expect(opacities()).toEqual([100, 0]);
});

test('a pull of a fader is one sentence', () => {
  const { shell } = openTestShell();
  // The first run changes the sentence; the later ones match `activity.latest` and are held back,
  // so the opening sentence is still the one just before it.
  for (let value = 0; value < 128; value += 1) shell.run(applyMidiCommand, 'text-size', value);
  expect(shell.state.activity).toEqual({ latest: 'MIDI adjusted text size', earlier: ['Ready for service'] });
});

test('slots follow the bank and its width, and the lamps tell where a bank is left', () => {
  const { shell } = openTestShell();
  const muted = () => shell.state.mixer.channels.flatMap(({ mute }, index) => (mute ? index + 1 : []));
  const lamps = () => ['previous', 'next'].map((side) => commandValue(shell.state, 0, `audio.bank-${side}`));
  expect(lamps()).toEqual([false, true]);
  shell.run(applyMidiCommand, 'audio.bank-next', 127);
  shell.run(applyMidiCommand, 'audio.slot-9.mute', 127);
  expect(muted()).toEqual([]);
  // The bank stays at index 1 while its width changes, so slot 9 now means channel 1 * 9 + 9 = 18.
  shell.run(changeMixer, { midiWidth: 9 });
  shell.run(applyMidiCommand, 'audio.slot-9.mute', 127);
  expect(muted()).toEqual([18]);
  // More presses than there are banks: stepping must stop at the last one, index 5, which starts
  // at channel 46. Slot 3 is then channel 48, and slot 4 has no channel behind it and must leave
  // the selection as it was.
  for (let press = 0; press < 9; press += 1) shell.run(applyMidiCommand, 'audio.bank-next', 127);
  for (const slot of [3, 4]) shell.run(applyMidiCommand, `audio.slot-${slot}.select`, 127);
  expect([shell.state.mixer.selectedChannelId, ...lamps()]).toEqual(['audio-channel-48', true, false]);
});
