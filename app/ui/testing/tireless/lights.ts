import { vi } from 'vitest';
import { sameContent } from '../../../shared/keep.ts';
import type { LightingCueList } from '../../../shared/lighting/collections.ts';
import type { LightingWorkspaceState } from '../../../shared/lighting/console-workspace.ts';
import { layoutCueTimeline } from '../../../shared/lighting/cue-timeline.ts';
import { sceneLook } from '../../../shared/lighting/looks.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingLook, LightingShow } from '../../../shared/lighting/show.ts';
import { validateLightingSnapshot } from '../../../shared/lighting/snapshot.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { describeRemoteCommands, type RemoteCommand } from '../../../shared/remote-command.ts';
import type { RemoteAreaView, RemoteItem } from '../../../shared/remote-state.ts';
import { seekPlayhead } from '../../compositor/operations/playhead.ts';
import { unseenControls } from '../../control/engine/unseen-controls.ts';
import { lightingScope } from '../../lighting/engine/lighting-scope.ts';
import { playbackControls, registerPlaybackSection } from '../../lighting/engine/playback/playback-controls.ts';
import { Playheads } from '../../lighting/engine/playback/playheads.ts';
import { playUnseen } from '../../lighting/engine/playback/unseen-lights.ts';
import { parseLightingWorkspace, type SavedWorkspace } from '../../lighting/engine/saved-workspace.ts';
import { actionChoices } from '../../lighting/model/playback/midi-mappings.ts';
import { everyEdit } from '../../lighting/testing/every-edit.ts';
import { otherSections, snapshotsOfLights } from '../../lighting/testing/snapshots.ts';
import { openLights, storeOfShow, withStageEngine } from '../../lighting/testing/stage.ts';
import type { Action, House, Level, Rule } from './operator.ts';

const OWNER = 'ruth@church.test';
/** A command needs a tick. */
const TICK_MS = 25;
const times = { 'a moment': 100, 'ten seconds': 10_000, 'a minute': 60_000, 'an hour': 3_600_000 };

/** What the operator holds to be so, whatever the program does with it. */
type Mind = {
  /** The list that was chosen for GO. */
  readonly chosen: string;
  /** By list: the last cue that it has played. */
  readonly stood: ReadonlyMap<string, string>;
};

type Lights = House & {
  readonly show: LightingShow;
  /** What the engine plays now. */
  readonly stage: LightingEngineSnapshot | undefined;
  readonly chosen: string;
  readonly mind: Mind;
  readonly refusals: readonly string[];
  readonly workspace: LightingWorkspaceState;
  /** As it would be stored. */
  textOf(saved: SavedWorkspace): string;
};

const byName = ({ name }: { readonly name: string }): string => name;
const itself = (text: string): string => text;

function openHouse(): Lights {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 4, 9) });
  const engine = withStageEngine();
  const storage = storeOfShow();
  const open = () => {
    const production = openLights(storage, [registerPlaybackSection, playUnseen]);
    const { shell, engines, desk } = production;
    return {
      ...production,
      controls: engines.get(playbackControls),
      unseen: engines.get(unseenControls),
      phone: lightingScope(shell, {} as never, engines),
      playheads: new Playheads(desk),
      snapshots: snapshotsOfLights(engines, otherSections),
    };
  };
  const lights = open();
  // What plays is heard ten times a second: whoever needs the console to know it waits for 200 ms.
  const pass = (ms: number) => {
    engine.pace = ms > 1000 ? ms / 500 : 0;
    vi.advanceTimersByTime(ms);
    engine.pace = 0;
    engine.frames.length = 0;
  };
  lights.desk.startEngine();
  pass(200);
  let mind: Mind = { chosen: lights.controls.forms.get().listId, stood: new Map() };

  /** Stop takes the list that plays back to its start. */
  const forget = (listId = '') => {
    if (listId === engine.now()?.listId)
      mind = { ...mind, stood: new Map([...mind.stood].filter(([id]) => id !== listId)) };
  };
  const action = (name: string, act: () => unknown): Action => ({ name, prepare: () => act });
  const edits = Object.keys(everyEdit);

  function ofList(name: string, act: (list: LightingCueList) => unknown): Action {
    return {
      name,
      prepare(pick) {
        const list = pick(lights.desk.show.cueLists, byName);
        return () => {
          lights.playheads.follow();
          if (list.cues.length > 0) act(list);
        };
      },
    };
  }
  const pad = (name: string, id: string): Action =>
    action(name, () => {
      const control = lights.unseen.find(id);
      if (control?.enabled()) control.apply(127);
    });

  const phoneCommands = describeRemoteCommands()
    .filter(({ scope }) => scope === 'lighting')
    .map(
      (row): Action => ({
        name: `phone ${row.type}`,
        prepare(pick) {
          const view = lights.phone.view();
          const id = row.id && pick(offeredIds(row.id, view), ({ name }) => name).id;
          const value = row.value && pick(valuesOf(row.value), String);
          const expected =
            row.type === 'light.group'
              ? view.groups?.find((group) => group.id === id)?.name
              : row.expected && view.fixture;
          const command = {
            type: row.type,
            ...(id && { id }),
            ...(value !== undefined && { value }),
            ...(expected && { expected }),
          };
          return () => {
            if (row.type === 'light.timeline.stop') forget(engine.now()?.listId);
            unlessRefused(() => lights.phone.execute(command as RemoteCommand));
          };
        },
      }),
    );

  const actions: readonly Action[] = [
    action('GO', () => lights.controls.run({ kind: 'go' })),
    pad('GO by a pad', 'lighting-go'),
    {
      name: 'choose',
      prepare(pick) {
        const { id } = pick(lights.desk.show.cueLists, byName);
        return () => {
          lights.controls.forms.change({ listId: id });
          mind = { ...mind, chosen: id };
        };
      },
    },
    {
      name: 'mapped',
      prepare(pick) {
        const choice = pick(
          actionChoices(lights.desk.show).filter(({ action: { kind } }) => kind !== 'go'),
          ({ label }) => label,
        );
        return () => {
          if (choice.action.kind === 'release') mind = { ...mind, stood: new Map() };
          lights.controls.run(choice.action, 0.8);
        };
      },
    },
    ofList('play', (list) => lights.playheads.play(list)),
    ofList('stop', (list) => {
      forget(list.id);
      lights.playheads.stop(list);
    }),
    ofList('next scene', (list) => {
      const layout = layoutCueTimeline(list);
      const from = lights.playheads.of(list.id).get();
      lights.playheads.seek(list, layout.find(({ start }) => start > from + 1)?.start ?? layout.at(-1)?.end ?? 0);
    }),
    ...['first', 'second', 'last'].map((which, index) =>
      ofList(`click the ${which} clip`, (list) => {
        const layout = layoutCueTimeline(list);
        lights.playheads.seek(list, (which === 'last' ? layout.at(-1) : layout[index])?.start ?? 0);
      }),
    ),
    ...phoneCommands,
    {
      name: 'edit',
      prepare(pick) {
        const name = pick(edits, itself);
        return () => everyEdit[name]?.(lights.desk);
      },
    },
    {
      name: 'edit and Undo',
      prepare(pick) {
        const name = pick(edits, itself);
        return () => {
          const steps = () => lights.desk.state.get().undoStack.length;
          const before = steps();
          everyEdit[name]?.(lights.desk);
          pass(TICK_MS);
          while (steps() > before) lights.desk.undoShow();
        };
      },
    },
    action('Undo', () => lights.desk.undoShow()),
    action('Redo', () => lights.desk.redoShow()),
    action('a recall of what was just saved', async () => {
      pass(200);
      const snapshot = lights.snapshots.capture(OWNER, 'Now');
      await lights.snapshots.recall(snapshot, OWNER);
    }),
    action('the engine off and on', () => {
      pass(200);
      lights.desk.stopEngine();
      lights.desk.startEngine();
    }),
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

  return {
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
    actions: () => actions,
    async settle() {
      await Promise.resolve();
      pass(TICK_MS);
      mind = { ...mind, stood: placesNow(mind.stood, lights.desk.show, engine.now()) };
    },
    close() {
      lights.close();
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
  const now = new Map(stood);
  for (const [listId, index] of stage?.playback.places ?? []) {
    const cue = cueLists.find(({ id }) => id === listId)?.cues[index];
    if (cue) now.set(listId, cue.id);
  }
  return now;
}

function unlessRefused(act: () => unknown): void {
  try {
    act();
  } catch (problem) {
    if (!(problem instanceof Refusal)) throw problem;
  }
}

function offeredIds(takes: string, view: RemoteAreaView): readonly RemoteItem[] {
  const [, catalog, prefix = ''] = /^the id of an entry of (\w+)(?:, without its "(.+)")?$/.exec(takes) ?? [];
  const items = Object.entries(view).find(([name]) => name === catalog)?.[1] as readonly RemoteItem[] | undefined;
  return (items ?? [])
    .filter(({ id }) => id.startsWith(prefix))
    .map((item) => ({ ...item, id: item.id.slice(prefix.length) }));
}

function valuesOf(takes: string): readonly (number | boolean)[] {
  if (takes === 'true or false') return [true, false];
  const [, least, most] = /^a number from (\S+) to (\S+)$/.exec(takes) ?? [];
  return Number(most) > 1000 ? [0, 5000, 25_000] : [Number(least), 0.5, Number(most)];
}

const cueOnStage = ({ show, stage }: Lights) =>
  show.cueLists.find(({ id }) => id === stage?.listId)?.cues[stage?.cueIndex ?? -1];

const isEdit = (step: string): boolean => /^(edit|Undo|Redo|phone light.timeline.loop)/.test(step);
const isRoundTrip = (step: string): boolean => /^(edit and Undo|a recall)/.test(step);
const isQuiet = (step: string): boolean =>
  isEdit(step) || isRoundTrip(step) || /^(choose|the engine)|passes$/.test(step);

const isAtRest = ({ stage }: Lights): boolean => {
  const { playback, activeEffects } = stage ?? {};
  return (
    playback?.fadeRemaining === 0 &&
    playback.delayRemaining === 0 &&
    playback.followRemaining === null &&
    activeEffects?.length === 0
  );
};

/** The lights that an edit is about: what they are, or what a scene gives them. */
function isAbout(before: LightingShow, show: LightingShow, lightId: string): boolean {
  const ofLight = (one: LightingShow) => {
    const fixture = one.fixtures.find(({ id }) => id === lightId);
    return [fixture, one.profiles.find(({ id }) => id === fixture?.profileId)];
  };
  const levels = (one: LightingShow, sceneId: string) => sceneLook(one, sceneId)[lightId];
  const kept = before.scenes.filter(({ id }) => show.scenes.some((scene) => scene.id === id));
  return (
    !sameContent(ofLight(before), ofLight(show)) ||
    kept.some(({ id }) => !sameContent(levels(before, id), levels(show, id)))
  );
}

const rules: readonly Rule<Lights>[] = [
  {
    sentence: 'GO plays the next cue of the list that the operator chose',
    watch(house, step) {
      const { show, mind, chosen } = house;
      const list = show.cueLists.find(({ id }) => id === mind.chosen) ?? show.cueLists.find(({ id }) => id === chosen);
      const last = mind.stood.get(list?.id ?? '');
      const at = list?.cues.findIndex(({ id }) => id === last) ?? -1;
      const next = list?.cues[at + 1];
      if (!step.startsWith('GO') || !list || !next || (last !== undefined && at < 0)) return () => undefined;
      return () => {
        const cue = cueOnStage(house);
        return house.stage?.listId === list.id && cue?.id === next.id
          ? undefined
          : `“${house.stage?.activeScene}” plays in place of “${list.name} / ${next.name}”`;
      };
    },
  },
  {
    sentence: 'Playing never changes the show',
    watch(house, step) {
      const { show } = house;
      return () => (isEdit(step) || sameContent(show, house.show) ? undefined : 'the show is another one');
    },
  },
  {
    sentence: 'A cue that waits for GO goes on waiting, and so does one that comes to it',
    watch(house) {
      const waiting = house.show.cueLists.filter(
        ({ cues }) => cues.length > 0 && cues.every(({ followMs }) => followMs === null),
      );
      return () => {
        const moved = waiting.find((list) =>
          house.show.cueLists.find(({ id }) => id === list.id)?.cues.some(({ followMs }) => followMs !== null),
        );
        return moved && `“${moved.name}” goes on by itself`;
      };
    },
  },
  {
    sentence: 'Neither time, a choice nor an edit moves a light that it isn’t about',
    watch(house, step) {
      const { show, stage } = house;
      if (!isQuiet(step) || !stage || !isAtRest(house)) return () => undefined;
      return () => {
        const now: LightingLook = house.stage?.look ?? {};
        const moved = Object.entries(stage.look).find(
          ([id, levels]) => now[id] && !sameContent(levels, now[id]) && !isAbout(show, house.show, id),
        );
        const [id = ''] = moved ?? [];
        return moved && `${id} went from ${JSON.stringify(moved[1])} to ${JSON.stringify(now[id])}`;
      };
    },
  },
  {
    sentence: 'What is undone, or recalled as it was saved, is as before',
    watch(house, step) {
      const facts = () => [house.show, house.chosen, Object.fromEntries(house.stage?.playback.places ?? [])];
      const before = facts();
      return () =>
        !isRoundTrip(step) || sameContent(before, facts()) ? undefined : `show, GO’s list or a list’s place is another`;
    },
  },
  {
    sentence: 'What is stored can be read, and a snapshot recalled',
    watch: (house) => () => {
      const text = house.textOf(house);
      const stored = parseLightingWorkspace(text);
      validateLightingSnapshot({ ...stored, playback: house.stage?.playback });
      return sameContent(JSON.parse(house.textOf(stored)), JSON.parse(text)) ? undefined : 'it reads as another one';
    },
  },
  {
    sentence: 'The engine takes what the console sends',
    watch(house) {
      const before = house.refusals.length;
      return () => house.refusals.slice(before).find((why) => why !== 'No next cue; select a cue to restart');
    },
  },
];

export const lightsLevel: Level<Lights> = { open: openHouse, rules, length: 60 };
