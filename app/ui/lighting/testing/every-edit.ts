/*
 * Supplies a full lighting show and a table of named edits to try on it, each a function that is
 * handed the console. Most edits read the console's current show, derive a new one without
 * touching the old, and hand it back through commitShow or saveLightingLibrary; the rest call
 * engine functions that work on the console themselves. The edits find their targets by the ids
 * and channel names used in fullShow, so a renamed scene, light or cue has to be renamed in both
 * places. The slot table at the end uses the same labels as the edit table and holds DMX slots as
 * patched in fullShow.
 */
import type { LightingCue } from '../../../shared/lighting/collections.ts';
import { genericManualProfile } from '../../../shared/lighting/profiles.ts';
import { removeFixtureFromShow } from '../../../shared/lighting/removal.ts';
import { type LightingShow, newLightingShow } from '../../../shared/lighting/show.ts';
import { cue, effect, scene } from '../../../shared/lighting/testing/shows.ts';
import { newLightId } from '../engine/light-id.ts';
import type { LightingConsole } from '../engine/lighting-console.ts';
import { addGuidedLights, addTypedProfile, cloneFixture, patchSingleFixture } from '../engine/patch-edits.ts';
import { deleteFader, saveNewScene, setGroupDimmerChannel } from '../engine/programmer-edits.ts';
import { withEffectGroup } from '../model/effect-group-edits.ts';
import { readSetupDraft } from '../model/guided-setup.ts';
import {
  appendClip,
  changeCueList,
  cueOfScene,
  deleteCueList,
  duplicateClips,
  removeClips,
  withClipFade,
  withCueList,
} from '../model/playback/cue-edits.ts';
import { deleteEffect } from '../model/playback/effect-edits.ts';
import { changeEntry } from '../model/playback/entries.ts';
import { withMidiMapping } from '../model/playback/midi-mappings.ts';
import { deletePalette, linkPalette, unlinkPalette } from '../model/playback/palette-edits.ts';
import { setFaderPresentation } from '../model/programmer.ts';
import { deleteSceneFolder, moveScenesToFolder, updateSceneFromLook, withSceneFolder } from '../model/scenes.ts';
import { changeFixture, changeScene, deleteScene, setFixtureGroups, withScenes } from '../model/show-edits.ts';
import { light } from './rig.ts';

/**
 * One shared profile object, because its id is needed three times: in the show's profile list, in
 * the Hazer's patch and in the edit that names a fader. The edits also address its channel1 and
 * channel4 by name.
 */
const manual = genericManualProfile(4);
/**
 * Shared by the sermon scene and all three cues of the service, so that a change here moves both
 * the scene's fade and the cues' fades.
 */
const slow = { fadeMs: 2000 };
/**
 * The fade takes 20 of the 60 seconds, so an edit made 10 seconds into such a fade meets levels
 * that are still moving, while one made at 40 seconds meets a look that has settled.
 */
const alone = { fadeMs: 20_000, followMs: 60_000 };

/**
 * A pulpit at 1, a wash at 2, two spots under an effect at 5 and 6, a choir at 7 and a hazer's four channels at 10. The
 * service waits for GO; the song runs by itself, with long fades.
 */
export const fullShow = (): LightingShow => ({
  ...newLightingShow(),
  profiles: [...newLightingShow().profiles, manual],
  fixtures: [
    light('Pulpit', 'generic-dimmer', 1, 'Front'),
    light('Wash', 'generic-3', 2),
    light('SpotA', 'generic-dimmer', 5),
    light('SpotB', 'generic-dimmer', 6),
    light('Choir', 'generic-dimmer', 7, 'Front'),
    light('Hazer', manual.id, 10, 'Haze'),
  ],
  sceneFolders: [{ id: 'folder', name: 'Sunday' }],
  scenes: [
    scene('sermon', { Pulpit: { intensity: 1 }, SpotA: { intensity: 0.5 } }, slow),
    scene('red', { Wash: { intensity: 1, red: 1 }, Choir: { intensity: 0.8 } }),
    scene('blue', { Wash: { intensity: 1, blue: 1 }, Pulpit: { intensity: 0.5 } }),
    scene('spare', { Pulpit: { intensity: 0.1 } }, { folderId: 'folder', paletteIds: ['cold'] }),
  ],
  palettes: [{ id: 'cold', name: 'Cold', look: { Wash: { blue: 1 } } }],
  effects: [effect('wave', ['SpotA', 'SpotB'], { spread: 1, bpm: 30 }), effect('other', ['Wash'])],
  cueLists: [
    {
      id: 'service',
      name: 'Service',
      tracking: true,
      cues: [cue(1, 'sermon', slow), cue(2, 'red', slow), cue(3, 'blue', slow)],
    },
    {
      id: 'song',
      name: 'Song',
      tracking: false,
      cues: [cue(1, 'blue', { id: 'verse', ...alone }), cue(2, 'red', { id: 'chorus', ...alone })],
    },
  ],
  timeline: [{ id: 'marker', name: 'Marker', time: 10, sceneId: 'spare' }],
});

/**
 * The result is unknown because nothing here uses it. That lets engine functions such as
 * saveNewScene stand in the table directly, whatever they return.
 */
type Edit = (desk: LightingConsole) => unknown;
/**
 * Receives the part to change and the whole show it came from. A function that needs only the part
 * may leave out the second parameter, as deleteCueAt does.
 */
type Change<T> = (before: T, show: LightingShow) => T;

/**
 * Turns a pure change of the show into an edit. The show is read when the edit runs, not when the
 * table is built, so edits run one after another each start from what the console holds by then.
 */
const commit =
  (change: (show: LightingShow) => LightingShow): Edit =>
  (desk) =>
    desk.commitShow(change(desk.show));
/**
 * The same wrapper as commit, but it hands the show to the console's other entry point. Which of
 * the two an entry uses is part of what it exercises: Loop goes through here and Tracking through
 * commit, so swapping them would try a different path.
 */
const save =
  (change: (show: LightingShow) => LightingShow): Edit =>
  (desk) =>
    desk.saveLightingLibrary(change(desk.show));

/**
 * Narrows a change of the show to the cues of one list: it looks the list up by id, runs the
 * change on its cues and writes the outcome back with changeCueList.
 */
const changedCues = (show: LightingShow, listId: string, change: Change<readonly LightingCue[]>): LightingShow => {
  // With an unknown list id the change still runs, on an empty array, instead of throwing.
  const cues = show.cueLists.find(({ id }) => id === listId)?.cues ?? [];
  // Only the cues are passed as the patch; the change also gets the show as it was before the
  // edit.
  return changeCueList(show, listId, { cues: change(cues, show) });
};
/**
 * Has the same id as a scene in fullShow, but an empty look. The copied-scene edit therefore gives
 * it a new id first, as the show would otherwise hold two scenes called 'spare'. The edits that
 * add a cue or a clip use it as it is.
 */
const spare = scene('spare', {});
/**
 * Picks the cue by position, because the same edit serves both lists and their cue ids differ:
 * index 1 in the song is 'chorus', an id that the service doesn't have.
 */
const deleteCueAt =
  (index: number): Change<readonly LightingCue[]> =>
  (cues) => {
    // The fallback object keeps an index past the end of the list from throwing.
    const { id = '' } = cues[index] ?? {};
    return removeClips(cues, [id]);
  };
/**
 * Written out instead of built with save, since the change needs the console's lookToSave and a
 * change given to save sees only the show. Both the look and the show are read when the edit runs.
 */
const updateScene =
  (id: string): Edit =>
  (desk) =>
    desk.saveLightingLibrary(updateSceneFromLook(desk.show, id, desk.lookToSave));

/**
 * Builds the same set of edits for either list, so each line must work for both ids. Tracking
 * becomes true for the song and false for the service, which flips the value each has in fullShow.
 * The clip to duplicate is named by the first cue of both lists, 'cue-1' and 'verse'.
 */
const editsOfList = (id: string): Readonly<Record<string, Edit>> => ({
  'each letter of its name': (desk) => {
    // Saves three times, as typing would, and reads the show again before each save, so that 'Ea'
    // is applied to whatever the console holds after 'E'.
    for (const name of ['E', 'Ea', 'Eas']) desk.saveLightingLibrary(changeCueList(desk.show, id, { name }));
  },
  Loop: save((show) => changeCueList(show, id, { loop: true })),
  Tracking: commit((show) => changeCueList(show, id, { tracking: id === 'song' })),
  'another place among the lists': save((show) => ({ ...show, cueLists: show.cueLists.toReversed() })),
  'a cue at its end': commit((show) =>
    changedCues(show, id, (cues) => [...cues, cueOfScene(spare, newLightId(), '9')]),
  ),
  'a clip at its end': save((show) => changedCues(show, id, (cues) => appendClip(cues, spare, newLightId()))),
  'a clip’s fade': save((show) => changedCues(show, id, (cues) => cues.map((one) => withClipFade(one, 3000)))),
  'a clip twice': save((show) => changedCues(show, id, (cues) => duplicateClips(cues, ['cue-1', 'verse'], newLightId))),
  'its first cue deleted': save((show) => changedCues(show, id, deleteCueAt(0))),
  'its second cue deleted': save((show) => changedCues(show, id, deleteCueAt(1))),
  'the other way round': save((show) => changedCues(show, id, (cues) => cues.toReversed())),
  'other times': commit((show) =>
    changedCues(show, id, (cues) => cues.map((one) => ({ ...one, delayMs: 500, fadeMs: 9000, block: true }))),
  ),
  deleted: save((show) => deleteCueList(show, id)),
});
/**
 * Puts the list's name before each label, giving 'the service: Loop' and 'the song: Loop'. Without
 * it the two sets would share their keys, and the one spread last into the table would replace the
 * other.
 */
const under = (name: string, edits: Readonly<Record<string, Edit>>) =>
  Object.fromEntries(Object.entries(edits).map(([edit, does]) => [`${name}: ${edit}`, does]));

/** Every change of the show that the console offers. */
export const everyEdit: Readonly<Record<string, Edit>> = {
  'a show’s name': commit((show) => ({ ...show, name: 'Easter' })),
  'a saved scene': saveNewScene,
  'a scene’s name and fade': save((show) => changeScene(show, 'red', { name: 'Crimson', fadeMs: 5000 })),
  'a favourite': save((show) => changeScene(show, 'red', { favorite: true })),
  'a copied scene': save((show) => withScenes(show, [{ ...spare, id: newLightId() }])),
  'the first scene deleted': save((show) => deleteScene(show, 'sermon')),
  'the red scene deleted': save((show) => deleteScene(show, 'red')),
  'the blue scene deleted': save((show) => deleteScene(show, 'blue')),
  'the red scene updated from the stage': updateScene('red'),
  'the blue scene updated from the stage': updateScene('blue'),
  'a new folder': save((show) => moveScenesToFolder(withSceneFolder(show, { id: 'new', name: 'New' }), ['red'], 'new')),
  'a deleted folder': save((show) => deleteSceneFolder(show, 'folder')),

  'a new list': commit((show) => withCueList(show, { id: 'new', name: 'New', tracking: true, cues: [] })),
  ...under('the service', editsOfList('service')),
  ...under('the song', editsOfList('song')),

  'a light’s name': commit((show) => changeFixture(show, 'Wash', { name: 'Back wash' })),
  'a light’s groups': save((show) => setFixtureGroups(show, 'Wash', ['Back', 'Stage'])),
  'a light’s address': commit((show) => changeFixture(show, 'Pulpit', { address: 100 })),
  'a cloned light': (desk) => cloneFixture(desk, light('Pulpit', 'generic-dimmer', 1)),
  'a removed light': commit((show) => removeFixtureFromShow(show, 'Pulpit')),
  'a patched light': patchSingleFixture,
  'added lights': (desk) => addGuidedLights(desk, readSetupDraft(undefined, desk.show)),
  'a new profile': addTypedProfile,
  'a deleted fader': (desk) => {
    // deleteFader is told the channel but not the light, so the Hazer has to be selected before
    // the call.
    desk.setWorkspace({ selected: ['Hazer'] });
    deleteFader(desk, 'channel1');
  },
  'a group’s dimmer': (desk) => setGroupDimmerChannel(desk, 'Hazer', 'channel4'),
  'a fader’s name': commit((show) => setFaderPresentation(show, [manual.id], 'channel1', { label: 'Fan' })),

  'a new effect': commit((show) => ({ ...show, effects: [...show.effects, effect('new', ['Choir'])] })),
  'an effect’s speed': commit((show) => ({ ...show, effects: changeEntry(show.effects, 'wave', { bpm: 90 }) })),
  'a deleted effect': commit((show) => deleteEffect(show, 'wave')),
  'another effect deleted': commit((show) => deleteEffect(show, 'other')),
  'a new effect group': save((show) =>
    withEffectGroup(show, { id: 'new', name: 'New', targets: [{ fixtureId: 'Wash', attribute: 'red' }] }),
  ),
  'a new palette': commit((show) => ({ ...show, palettes: [...show.palettes, { id: 'new', name: 'New', look: {} }] })),
  'a palette on the red scene': commit((show) => linkPalette(show, 'cold', 'red')),
  'a palette taken off': commit((show) => unlinkPalette(show, 'cold')),
  'a deleted palette': commit((show) => deletePalette(show, 'cold')),
  'a deleted marker': commit((show) => ({ ...show, timeline: [] })),
  'a MIDI mapping': commit((show) =>
    withMidiMapping(show, 'new', { deviceId: '', deviceName: '', channel: 0, type: 'note', number: 1 }, 'go'),
  ),
  'the room': (desk) =>
    desk.saveRoomLayout({
      ...desk.show,
      stageRoom: { width: 9, depth: 9, height: 4, stageDepth: 3, stageHeight: 0 },
    }),
};

/** The slots of the lights that an edit is about. No other may change. */
export const slotsOfEdit: Readonly<Record<string, readonly number[]>> = {
  'a light’s address': [1, 100],
  'a removed light': [1],
  'an effect’s speed': [5, 6],
  'a deleted effect': [5, 6],
  'a palette on the red scene': [2, 3, 4],
};
