/*
 * Runs the lighting console against a simulated engine on a mocked clock, and offers what an
 * operator, a pad or a phone can do as actions with random choices. Beside the program it keeps a
 * mind of its own: which list was chosen for GO, and which cue each list stands at. Actions
 * foretell their effect on it before they act, and settling then takes in what the engine plays.
 * Rules can compare the two through the getters. Storage and engine outlive a page load, while the
 * production is opened anew.
 */
import { vi } from 'vitest';
import type { LightingWorkspaceState } from '../../../shared/lighting/console-workspace.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { describeRemoteCommands, type RemoteCommand } from '../../../shared/remote-command.ts';
import { seekPlayhead } from '../../compositor/operations/playhead.ts';
import { unseenControls } from '../../control/engine/unseen-controls.ts';
import { lightingScope } from '../../lighting/engine/lighting-scope.ts';
import { playbackControls, registerPlaybackSection } from '../../lighting/engine/playback/playback-controls.ts';
import {
  controlsFor,
  type StageActionName,
  type StageControl,
  stageActionNames,
} from '../../lighting/engine/playback/stage-actions.ts';
import { playUnseen } from '../../lighting/engine/playback/unseen-lights.ts';
import type { SavedWorkspace } from '../../lighting/engine/saved-workspace.ts';
import { actionChoices } from '../../lighting/model/playback/midi-mappings.ts';
import { listOfGoKey } from '../../lighting/model/storage-keys.ts';
import { everyEdit } from '../../lighting/testing/every-edit.ts';
import { otherSections, snapshotsOfLights } from '../../lighting/testing/snapshots.ts';
import { openLights, storeOfShow, withStageEngine } from '../../lighting/testing/stage.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import type { Action, House, Pick } from './operator.ts';
import { fieldsFor } from './remote-fields.ts';

const OWNER = 'ruth@church.test';
/** A command needs a tick. */
const TICK_MS = 25;
/** As from a companion: whoever presses twice meanwhile goes by an old report. */
const REPORT_EVERY_MS = 400;
/** By then the console knows of what plays. */
const REPORT_MS = 500;
/** A level from a phone is reached by then. */
const GLIDE_MS = 600;
const times = { 'a moment': 100, 'ten seconds': 10_000, 'a minute': 60_000, 'an hour': 3_600_000 };

/** What the operator holds to be so, whatever the program does with it. */
type Mind = {
  /** The list that was chosen for GO. */
  readonly chosen: string;
  /** By list: the last cue that it has played. The list that was stepped last stands at the end. */
  readonly stood: ReadonlyMap<string, string>;
};

export type LightsHouse = House & {
  readonly show: LightingShow;
  /** What the engine plays now. */
  readonly stage: LightingEngineSnapshot | undefined;
  /**
   * What the console shows as chosen. The mind holds what it should be.
   */
  readonly chosen: string;
  readonly mind: Mind;
  readonly refusals: readonly string[];
  readonly workspace: LightingWorkspaceState;
  /** As it would be stored. */
  textOf(saved: SavedWorkspace): string;
};

const byName = ({ name }: { readonly name: string }): string => name;

export function openLightsHouse(): LightsHouse {
  // Comes before the engine and the production are opened, so the timers and dates that they take
  // are already the mocked ones.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 4, 9) });
  const engine = withStageEngine();
  engine.reportMs = REPORT_EVERY_MS;
  const storage = storeOfShow();
  // Called again for each page load. It reads the same storage, so whatever was saved by the last
  // page is there.
  const open = () => {
    const production = openLights(storage, [registerPlaybackSection, playUnseen]);
    const { shell, engines } = production;
    return {
      ...production,
      controls: engines.get(playbackControls),
      unseen: engines.get(unseenControls),
      phone: lightingScope(shell, {} as never, engines),
      snapshots: snapshotsOfLights(engines, otherSections),
    };
  };
  let lights = open();
  const pass = (ms: number) => {
    // Long waits are run at a coarser pace: ten seconds give 20, an hour 7200, and anything up to
    // a second 0. It is set back at once, so that it holds for this wait only.
    engine.pace = ms > 1000 ? ms / 500 : 0;
    vi.advanceTimersByTime(ms);
    engine.pace = 0;
    // Frames are thrown away after each wait, or an hour of them would pile up.
    engine.frames.length = 0;
  };
  lights.desk.startEngine();
  // At 500 ms a report, due each 400 ms, has come in. The mind begins with the list that the
  // console offers then.
  pass(REPORT_MS);
  let mind: Mind = { chosen: lights.controls.forms.get().listId, stood: new Map() };

  /** All lists begin anew after a release, and after its own Stop the one that plays. */
  const foresee = (does: string, id = '') => {
    // Has to run before the action does: it asks the engine what plays now, and after a Stop that
    // would be gone.
    const playing = engine.now()?.listId ?? '';
    // A Stop belongs to a list by the end of its id, and counts only for the list that plays.
    // While 'a' plays, an id ending in '-b' forgets nothing.
    const isStopped = (listId: string) => listId === playing && id.endsWith(`-${listId}`);
    if (does === 'release') mind = { ...mind, stood: new Map() };
    if (does === 'stop') mind = { ...mind, stood: new Map([...mind.stood].filter(([listId]) => !isStopped(listId))) };
  };
  const isTabThere = () => isTabShown(lights.shell.state.workspace, 'lighting');
  const action = (name: string, act: () => unknown): Action => ({ name, prepare: () => act });

  // A seek gets milliseconds, a fader a share from 0 to 1, and a plain button 1 for pressed.
  const valueFor = (does: StageActionName, { isFader }: StageControl, pick: Pick): number =>
    does === 'seek' ? pick([0, 10_000, 25_000]) : isFader ? pick([0, 0.5, 1]) : 1;

  /** All that the stage can be asked for. */
  const buttons = stageActionNames.map(
    (does): Action => ({
      name: does === 'go' ? 'GO' : does,
      prepare(pick) {
        // Control and value are chosen in prepare, so the step's name is settled before anything
        // is done. The place goes before the label because two controls may be labelled alike.
        const control = pick(controlsFor(does, lights.desk.show), ({ label }, place) => `${place + 1} ${label}`);
        const value = valueFor(does, control, pick);
        return () => {
          // Right after an edit a button may be grey that will be there in a moment.
          if (control.refusal(lights.controls) !== undefined) pass(REPORT_MS);
          // Still refused after a fresh report: the press does nothing, and the mind must not
          // foresee anything for it.
          if (control.refusal(lights.controls) !== undefined) return;
          foresee(does, control.id);
          control.run(lights.controls, value);
        };
      },
    }),
  );
  const pads = (name: string, taught: readonly StageActionName[]): Action => ({
    name,
    prepare(pick) {
      const does = pick(taught);
      const control = pick(controlsFor(does, lights.desk.show), ({ label }, place) => `${place + 1} ${label}`);
      const value = valueFor(does, control, pick);
      return () => {
        foresee(does, control.id);
        const pad = lights.unseen.find(control.id ?? '');
        // Pads speak in MIDI's range: 1 becomes 127, and 0 stays 0.
        if (pad?.enabled()) pad.apply(value * 127);
      };
    },
  });
  // Without an id there is nothing for a pad to be mapped to. The first control stands for all of
  // its action.
  const isTaught = (does: StageActionName) => controlsFor(does, lights.desk.show)[0]?.id !== undefined;

  const edits = (name: string, isOffered: (edit: string) => boolean): readonly Action[] => {
    const offered = Object.keys(everyEdit).filter(isOffered);
    const make = (edit: string) => unlessRefused(() => everyEdit[edit]?.(lights.desk));
    // Waits for a report first, so the console knows what plays when the engine goes. The edit
    // then falls between stop and start.
    const makeUnheard = (edit: string) => {
      pass(REPORT_MS);
      lights.desk.stopEngine();
      make(edit);
      lights.desk.startEngine();
    };
    // One edit may put several steps on the stack. From 3 to 5 it takes two Undos to be back at 3.
    // A refused edit adds none, and nothing is undone.
    const takeBack = (edit: string) => {
      const steps = () => lights.desk.state.get().undoStack.length;
      const before = steps();
      make(edit);
      pass(TICK_MS);
      for (let at = steps(); at > before; at = steps()) {
        lights.desk.undoShow();
        // An Undo that leaves the stack as it was would keep this loop running for ever.
        if (steps() === at) throw new Error('Undo stands still');
      }
    };
    return [
      { name: `edit ${name}`, prepare: (pick) => make.bind(undefined, pick(offered)) },
      { name: `edit ${name} while no engine runs`, prepare: (pick) => makeUnheard.bind(undefined, pick(offered)) },
      { name: `edit and Undo ${name}`, prepare: (pick) => takeBack.bind(undefined, pick(offered)) },
    ];
  };

  const phoneCommands = describeRemoteCommands()
    .filter(({ scope }) => scope === 'lighting')
    .map(
      (row): Action => ({
        name: `phone ${row.type}`,
        prepare(pick) {
          // The choices come from what the phone shows at this moment, and for a group so does the
          // expected name. By the time the command is sent, the show may be another.
          const view = lights.phone.view();
          const fields = fieldsFor(row, view, pick);
          const command = {
            ...{ type: row.type, ...fields },
            ...(row.type === 'light.group' && { expected: view.groups?.find(({ id }) => id === fields.id)?.name }),
            ...(row.type === 'light.timeline.seek' && { value: pick([0, 10_000, 25_000]) }),
          };
          // A phone may act on an old report. After a refusal it waits for the next one and tries
          // once more; a second refusal is taken as the answer.
          return () => {
            const send = () => unlessRefused(() => lights.phone.execute(command as RemoteCommand));
            if (send()) return pass(GLIDE_MS);
            pass(REPORT_MS);
            send();
            pass(GLIDE_MS);
          };
        },
      }),
    );

  const atDesk: readonly Action[] = [
    ...buttons,
    pads('GO by a pad', ['go']),
    pads(
      'a pad',
      stageActionNames.filter((does) => does !== 'go' && isTaught(does)),
    ),
    {
      name: 'choose',
      prepare(pick) {
        const { id } = pick(lights.desk.show.cueLists, byName);
        return () => {
          lights.controls.chooseList(id);
          mind = { ...mind, chosen: id };
        };
      },
    },
    {
      name: 'mapped',
      prepare(pick) {
        const { action: mapped } = pick(actionChoices(lights.desk.show), ({ label }) => label);
        return () => {
          // Goes without an id, so of what is foreseen only a release can change the mind here.
          foresee(mapped.kind);
          lights.controls.runMapped(mapped, 0.8);
        };
      },
    },
    ...edits('the service', (edit) => edit.startsWith('the service')),
    ...edits('the song', (edit) => edit.startsWith('the song')),
    ...edits('the rest', (edit) => !/^the (service|song)/.test(edit)),
    action('Undo', () => lights.desk.undoShow()),
    action('Redo', () => lights.desk.redoShow()),
    action('a recall of what was just saved', async () => {
      // The report has to be in first, or the snapshot could hold an older state than the one that
      // is recalled against it.
      pass(REPORT_MS);
      const snapshot = lights.snapshots.capture(OWNER, 'Now');
      await lights.snapshots.recall(snapshot, OWNER);
    }),
    action('the engine off and on', () => {
      pass(REPORT_MS);
      lights.desk.stopEngine();
      lights.desk.startEngine();
    }),
    // The simulation ends with its page; the operator's choices don't. Where nobody has chosen, another list may be offered.
    action('the page loads anew', () => {
      // Saved before it is closed, because the next page knows only what the storage holds.
      lights.save();
      lights.close();
      lights = open();
      lights.desk.startEngine();
      // A stored key means that the operator did choose, and the choice must survive. Otherwise
      // the mind takes whatever list the new page offers. The places are forgotten in both cases.
      const isChosen = storage.get(listOfGoKey(OWNER)) !== undefined;
      mind = { chosen: isChosen ? mind.chosen : lights.controls.forms.get().listId, stood: new Map() };
    }),
    action('Lighting Control hidden or shown', () =>
      lights.shell.run((state) => changeWorkspace(state, { hiddenTabs: isTabThere() ? ['lighting'] : [] })),
    ),
    {
      name: 'the composition at second',
      prepare(pick) {
        const seconds = pick([0, 5, 12], String);
        return () => lights.shell.run(seekPlayhead, seconds);
      },
    },
    action('follow the composition', () =>
      lights.controls.forms.change({ timelineOn: !lights.controls.forms.get().timelineOn }),
    ),
    ...Object.entries(times).map(([name, ms]) => action(`${name} passes`, () => pass(ms))),
  ];
  // Built once. The choices within each action are looked up anew at each prepare, so edits to the
  // show are seen.
  const everywhere = [...atDesk, ...phoneCommands];

  return {
    // Getters, because a page load puts another production into `lights`. A value copied here
    // would go on showing the closed one.
    get show() {
      return lights.desk.show;
    },
    get stage() {
      return engine.now();
    },
    get chosen() {
      return lights.controls.forms.get().listId;
    },
    get mind() {
      return mind;
    },
    get refusals() {
      return engine.refusals;
    },
    get workspace() {
      return lights.desk.workspace;
    },
    textOf: ({ show, workspace }) => lights.desk.saved.textOf({ show, workspace }),
    // Phones are told that the lights aren't there.
    actions: () => (isTabThere() ? everywhere : atDesk),
    async settle() {
      // Gives callbacks of promises that are already settled a turn before the clock moves.
      await Promise.resolve();
      pass(TICK_MS);
      // Only after the tick does the engine's answer count, since a command needs one to take
      // effect.
      mind = { ...mind, stood: placesNow(mind.stood, lights.desk.show, engine.now()) };
    },
    close() {
      lights.close();
      // The clock is given back last, so that closing still clears its timers on the mocked one.
      engine.end();
      vi.useRealTimers();
    },
  };
}

/** A place that is missing was released, or its list is gone and may come back. */
function placesNow(
  stood: Mind['stood'],
  { cueLists }: LightingShow,
  stage: LightingEngineSnapshot | undefined,
): Mind['stood'] {
  // A copy, so the mind before the step stays as it was. Without a stage nothing is added or
  // moved.
  const now = new Map(stood);
  for (const [listId, index] of stage?.playback.places ?? []) {
    // An index turns into a cue's id, which still holds when cues are added or moved. If the list
    // or the cue is gone, the place known before remains.
    const cue = cueLists.find(({ id }) => id === listId)?.cues[index];
    if (cue) now.set(listId, cue.id);
  }
  // Only playing puts a list behind the others: one whose cue was deleted since was still stepped after them.
  const last = now.get(stage?.listId ?? '');
  if (stage && last !== undefined) {
    // A Map keeps a key where it first stood, so it has to be deleted to get to the end. With A
    // and B known and A playing, the order becomes B, A.
    now.delete(stage.listId);
    now.set(stage.listId, last);
  }
  return now;
}

/**
 * Tells a refusal, which is a proper answer of the program, from a real error, which goes on up
 * and ends the step.
 */
function unlessRefused(act: () => unknown): boolean {
  try {
    act();
    return true;
  } catch (problem) {
    if (problem instanceof Refusal) return false;
    throw problem;
  }
}
