/*
 * Edits that the operator makes on lights, the programmer and scenes, each a function on the
 * console it is given. Selection and programmer are replaced as new workspace values, while
 * changes to the show are built as a new show and handed to the desk to commit or save. Success is
 * reported only once the desk has accepted that show.
 */
import { sameContent } from '../../../shared/keep.ts';
import { discreteAttribute, type FixtureAttribute } from '../../../shared/lighting/attributes.ts';
import { sceneLook } from '../../../shared/lighting/looks.ts';
import { isDiscreteChoiceValue } from '../../../shared/lighting/named-ranges.ts';
import { removeChannelFromFixtures } from '../../../shared/lighting/removal.ts';
import { shortList } from '../../../shared/short-list.ts';
import { nextSelection } from '../../shell/model/selection.ts';
import { restoreManualChannels } from '../model/manual-lights.ts';
import { lightsOf, withLevel } from '../model/programmer.ts';
import { sceneFromStageLook } from '../model/scenes.ts';
import { changeFixture } from '../model/show-edits.ts';
import { newLightId } from './light-id.ts';
import type { LightingConsole } from './lighting-console.ts';

/** A click on a light's box among the listed ones: it toggles the light, or with Shift adds the range up to it. */
export function clickFixture(desk: LightingConsole, id: string, listed: readonly string[], shiftKey: boolean): void {
  const { selected } = desk.workspace;
  const shown = nextSelection(selected, id, listed, desk.state.get().selectionAnchor, { shiftKey, toggle: true });
  // What a search has hidden stays selected.
  const hidden = selected.filter((one) => !listed.includes(one));
  // With A and B selected and a list of B and C, `hidden` is A, which is put in front of whatever
  // `nextSelection` gives for the click.
  desk.setWorkspace({ selected: [...hidden, ...shown] });
  // Shift leaves the anchor alone, so several Shift-clicks in a row measure their range from the
  // same light.
  if (!shiftKey) desk.setSelectionAnchor(id);
}

/** On each selected light that has a channel for it. */
export function setProgrammerAttribute(desk: LightingConsole, attribute: FixtureAttribute, level: number): void {
  const { selected, programmer } = desk.workspace;
  desk.setWorkspace({ programmer: withLevel(programmer, lightsOf(desk.show, selected), attribute, level) });
}

/** Without a level, playback or the slot's home shows again. */
export function setNamedChoice(
  desk: LightingConsole,
  fixtureId: string,
  attribute: string,
  level: number | undefined,
): void {
  const { selected, programmer } = desk.workspace;
  // A light that isn't selected yields no slot, so the call ends below without a message.
  const [light] = selected.includes(fixtureId) ? lightsOf(desk.show, [fixtureId]) : [];
  const slot = light?.profile.discreteSlots?.find(({ slot }) => discreteAttribute(slot) === attribute);
  if (!slot) return;
  if (level !== undefined && !isDiscreteChoiceValue(slot, level)) {
    desk.status.fail('Unsupported named choice');
    return;
  }
  // The attribute is taken out first and put back only with a level. From `{ a: 1, b: 2 }`,
  // setting `a` to 5 gives `{ b: 2, a: 5 }`, and setting it to undefined gives `{ b: 2 }`.
  const others = Object.entries(programmer[fixtureId] ?? {}).filter(([one]) => one !== attribute);
  const levels = Object.fromEntries(level === undefined ? others : [...others, [attribute, level]]);
  desk.setWorkspace({ programmer: { ...programmer, [fixtureId]: levels } });
}

export function deleteFader(desk: LightingConsole, attribute: FixtureAttribute): void {
  desk.attempt('Fader deletion failed', () => {
    const { scenes } = desk.show;
    const show = removeChannelFromFixtures(desk.show, desk.workspace.selected, attribute, newLightId);
    // Scenes are compared by place, which relies on the removal keeping their order. One that is
    // missing at its place has no look and counts as changed.
    const changed = scenes.filter(({ look }, place) => !sameContent(look, show.scenes[place]?.look));
    const lost = changed.length > 0 ? ` Scenes that lose it: ${shortList(changed.map(({ name }) => name))}` : '';
    if (desk.commitShow(show)) desk.report(`Fader deleted / other DMX addresses unchanged. Undo restores it.${lost}`);
  });
}

export function restoreMissingChannels(desk: LightingConsole, fixtureId: string): void {
  desk.attempt('Could not restore channels', () => {
    // Takes one finished id, whereas the fader removal above is given the function itself and can
    // make ids as needed.
    if (desk.commitShow(restoreManualChannels(desk.show, fixtureId, newLightId())))
      desk.report('Missing channel controls restored at zero / existing levels and addresses preserved');
  });
}

export function setGroupDimmerChannel(
  desk: LightingConsole,
  fixtureId: string,
  attribute: FixtureAttribute | undefined,
): void {
  const show = changeFixture(desk.show, fixtureId, { groupIntensityAttribute: attribute });
  if (desk.saveLightingLibrary(show, 'Could not set group dimmer'))
    desk.report('Group dimmer saved / current levels preserved');
}

/** Of the whole stage, whatever is selected. */
export function saveNewScene(desk: LightingConsole): void {
  desk.attempt('Scene could not be saved', () => {
    const { sceneName, fadeMs, fadeCurve } = desk.workspace;
    const scene = sceneFromStageLook(desk.show, desk.lookToSave, sceneName, fadeMs, newLightId());
    // A linear fade is not written into the scene; only another curve is added to it.
    desk.addSceneToLibrary(fadeCurve === 'linear' ? scene : { ...scene, fadeCurve });
  });
}

/**
 * Replaces the selection with the lights that the scene's look has entries for.
 */
export const selectLightsOfScene = (desk: LightingConsole, sceneId: string): void =>
  desk.setWorkspace({ selected: Object.keys(sceneLook(desk.show, sceneId)) });

/**
 * The look replaces the whole programmer instead of being merged, so levels held there for other
 * lights are gone. Selection and programmer then cover the same lights.
 */
export function loadSceneIntoProgrammer(desk: LightingConsole, sceneId: string): void {
  selectLightsOfScene(desk, sceneId);
  desk.setWorkspace({ programmer: sceneLook(desk.show, sceneId) });
}
