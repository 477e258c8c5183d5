/*
 * Teaches the same command by MIDI note and by key, then takes all bindings away and expects both
 * status lines to drop the names they showed.
 */
import { expect, test } from 'vitest';
import { openTestProduction } from '../../testing/production.ts';
import { virtualMidi } from '../../testing/virtual-midi.ts';
import { control } from '../index.ts';
import { changeControl } from '../operations/change-control.ts';
import { learnKey } from '../operations/learn.ts';
import { workspaceMidi } from './workspace-midi.ts';

test('the panel names no mapping that is gone', async () => {
  const midi = virtualMidi();
  const pads = midi.plug('Pads');
  const { shell, engines } = openTestProduction([control], { midi: midi.request });
  const connected = '1 MIDI input connected';
  await expect.poll(() => shell.state.control.midiStatus).toBe(connected);
  // 0x90 is a note-on, and with velocity 0 MIDI reads it as the release, so each learn gets a full
  // press.
  const learn = (note: number) => {
    engines.get(workspaceMidi).startMidiLearn('blackout');
    pads.play(0x90, note, 100);
    pads.play(0x90, note, 0);
  };
  learn(36);
  // Teaching the same note again must leave its name standing, which the status checked below
  // shows.
  learn(36);
  shell.run(learnKey, 'blackout', 'F5');
  const { midiStatus, keyStatus } = shell.state.control;
  expect([midiStatus, keyStatus]).toEqual(['Fade to black learned from Note 36', 'F5 -> Fade to black']);
  shell.run(changeControl, { midiBindings: [], keyBindings: [] });
  expect(shell.state.control).toMatchObject({ midiStatus: connected, keyStatus: 'Waiting for keyboard shortcut' });
});
