import { expect, test } from 'vitest';
import type { LightingMidiBinding } from '../../../shared/lighting/collections.ts';
import { cue, effect, scene } from '../../../shared/lighting/testing/shows.ts';
import { checkedShow } from '../../../shared/lighting/validate-show.ts';
import { light, smallRig } from '../testing/rig.ts';
import { withMadeSince } from './made-since.ts';
import type { MidiAction } from './playback/midi-mappings.ts';

const ids = (list: readonly { readonly id: string }[] = []) => list.map(({ id }) => id);

test('what was made since joins a recalled show as far as it fits, and its markers stay those of its song', () => {
  const song = { id: 'mark', name: 'Chorus', time: 10, sceneId: 'sermon' };
  const recalled = checkedShow({
    ...smallRig(),
    fixtures: [...smallRig().fixtures, light('Organ', 'generic-dimmer', 20)],
    timeline: [song],
  });
  const present = checkedShow({
    ...smallRig(),
    // Where the organ's light was on Thursday hangs another one by now.
    fixtures: [...smallRig().fixtures, light('Font', 'generic-dimmer', 20), light('Choir', 'generic-dimmer', 30)],
    sceneFolders: [{ id: 'easter', name: 'Easter' }],
    scenes: [
      scene('sermon', {}),
      scene('night', { Font: { intensity: 1 }, Choir: { intensity: 0.5 } }, { folderId: 'easter' }),
    ],
    cueLists: [{ id: 'vigil', name: 'Vigil', tracking: false, cues: [cue(1, 'night')] }],
    timeline: [{ ...song, id: 'other', time: 0, sceneId: 'night' }],
  });

  const show = checkedShow(withMadeSince(recalled, present));
  expect(ids(show.fixtures)).toEqual(['Pulpit', 'Wash', 'Organ', 'Choir']);
  expect(ids(show.scenes)).toEqual(['sermon', 'dawn', 'night']);
  expect(show.scenes[0]).toEqual(recalled.scenes[0]);
  expect(show.scenes[2]).toMatchObject({ folderId: 'easter', look: { Choir: { intensity: 0.5 } } });
  expect(ids(show.cueLists)).toEqual(['song', 'vigil']);
  expect(show.timeline).toEqual([song]);
});

test('after a recall the pads do what they were taught last, unless its show lacks that', () => {
  const pad = (id: string, action: MidiAction): LightingMidiBinding => ({
    ...{ id, action, deviceId: '', deviceName: '', channel: 0, type: 'note', number: 1 },
    ...{ min: 0, max: 1, debounceMs: 150 },
  });
  const font = light('Font', 'generic-dimmer', 1);
  const [go, wave] = [pad('go', { kind: 'go' }), pad('wave', { kind: 'effect', target: 'wave' })];
  const present = {
    ...smallRig(),
    fixtures: [light('Wash', 'generic-3', 2), font],
    effects: [effect('wave', ['Font'])],
  };
  const taught = checkedShow({ ...present, scenes: [], cueLists: [], midiBindings: [go, wave] });
  const recalled = { ...smallRig(), midiBindings: [pad('old', { kind: 'blackout' })] };
  const after = withMadeSince(recalled, taught);
  expect(after.midiBindings).toEqual([go]);

  // Undo, or another snapshot, brings the effect back with its pad, which may have another task by now.
  const other = { ...go, number: 2 };
  const before = { ...taught, midiBindings: [other, wave] };
  expect(withMadeSince(before, { ...after, midiBindings: [other] }, recalled).midiBindings).toEqual([other, wave]);
  expect(withMadeSince(before, after, recalled).midiBindings).toEqual([go]);
});

test('a show of other lights stays as it was saved', () => {
  const hall = { ...smallRig(), fixtures: [light('Hall', 'generic-dimmer', 100)], scenes: [], cueLists: [] };
  expect(withMadeSince(hall, smallRig())).toBe(hall);
});
