import { sameContent } from '../../../shared/keep.ts';
import type { LightingCueList } from '../../../shared/lighting/collections.ts';
import { runsByItself } from '../../../shared/lighting/cue-timeline.ts';
import { sceneLook } from '../../../shared/lighting/looks.ts';
import { readLightingShow } from '../../../shared/lighting/parse-show.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingLook, LightingShow } from '../../../shared/lighting/show.ts';
import { validateLightingSnapshot } from '../../../shared/lighting/snapshot.ts';
import { parseLightingWorkspace } from '../../lighting/engine/saved-workspace.ts';
import type { LightsHouse } from './lights-house.ts';
import type { Rule } from './operator.ts';

const cueOnStage = ({ show, stage }: LightsHouse) =>
  show.cueLists.find(({ id }) => id === stage?.listId)?.cues[stage?.cueIndex ?? -1];

const isEdit = (step: string): boolean => /^(edit|Undo|Redo|(a pad › |phone light.timeline.)?loop)/.test(step);
/** Stored, it also has the fields that may be left out. */
const isSameShow = (one: LightingShow, other: LightingShow): boolean =>
  one === other || sameContent(readLightingShow(one), readLightingShow(other));

const isRoundTrip = (step: string): boolean => /^(edit and Undo|a recall)/.test(step);
const isQuiet = (step: string): boolean =>
  isEdit(step) || isRoundTrip(step) || /^(choose|the engine)|passes$/.test(step);

const isAtRest = ({ stage }: LightsHouse): boolean => {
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

const mastersOf = (stage: LightingEngineSnapshot | undefined): Readonly<Record<string, unknown>> => ({
  ...stage?.groupMasters,
  'the grand master': stage?.masterTarget,
  blackout: stage?.blackout,
});

const isBack = (step: string): boolean => step.startsWith('back');

/** The list that this step asks for its next cue, or for the one before. */
function steppedList({ show: { cueLists }, mind, chosen }: LightsHouse, step: string): LightingCueList | undefined {
  const [, place] =
    /(?:^|› )(?:play|playAnew|next) › (\d+)|^phone light\.timeline\.play › items (\d+)/.exec(step)?.filter(Boolean) ??
    [];
  if (place) return cueLists[Number(place) - 1];
  if (!/^GO|^mapped › Cue GO/.test(step) && !isBack(step)) return undefined;
  const list = cueLists.find(({ id }) => id === mind.chosen) ?? cueLists.find(({ id }) => id === chosen);
  if (!list || !runsByItself(list) || mind.stood.get(list.id) !== list.cues.at(-1)?.id) return list;
  // Behind the end of a song the service goes on, and Back takes back whichever was stepped last.
  const stepped = [...mind.stood.keys()].map((listId) => cueLists.find(({ id }) => id === listId));
  return stepped.findLast((one) => one && (!runsByItself(one) || (isBack(step) && one === list)));
}

export const lightsRules: readonly Rule<LightsHouse>[] = [
  {
    sentence:
      'GO plays the next cue of the list that the operator chose, Back the one before, and Play the next of a list that waits',
    watch(house, step) {
      const list = steppedList(house, step);
      const last = house.mind.stood.get(list?.id ?? '');
      const at = list?.cues.findIndex(({ id }) => id === last) ?? -1;
      const next = list?.cues[isBack(step) ? Math.max(0, at - 1) : at + 1];
      const isUnknown = last !== undefined && at < 0;
      // Play lets run on what runs already.
      const runs = list?.id === house.stage?.listId && house.stage?.playback.followRemaining !== null;
      if (!list || !next || isUnknown || (!/^back|GO/.test(step) && (runs || runsByItself(list))))
        return () => undefined;
      return () => {
        const cue = cueOnStage(house);
        return house.stage?.listId === list.id && cue?.id === next.id
          ? undefined
          : `“${house.stage?.activeScene}” plays in place of “${list.name} / ${next.name}”`;
      };
    },
  },
  {
    sentence: 'Play lets a song run, a seek leaves it as it was, and one that wasn’t on stage stands there',
    watch(house, step) {
      const { show, stage } = house;
      const [, does = '', place] = /(?:^|› )(play|playAnew|seek|toStart|previous|next|toEnd) › (\d+)/.exec(step) ?? [];
      const list = show.cueLists[Number(place) - 1];
      if (!list || !runsByItself(list)) return () => undefined;
      const stands = !does.startsWith('play') && (stage?.listId !== list.id || stage.paused);
      return () => {
        const isOnStage = house.stage?.listId === list.id;
        return isOnStage && house.stage?.paused === stands ? undefined : `“${list.name}” ${stands ? 'runs' : 'stands'}`;
      };
    },
  },
  {
    sentence: 'Playing never changes the show',
    watch(house, step) {
      const { show } = house;
      return () => (isEdit(step) || isSameShow(show, house.show) ? undefined : 'the show is another one');
    },
  },
  {
    sentence: 'A cue that waits for GO goes on waiting, and so does one that comes to it',
    watch(house, step) {
      // They bring back what was.
      if (/^(Undo|Redo)/.test(step)) return () => undefined;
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
        if (moved) return `${id} went from ${JSON.stringify(moved[1])} to ${JSON.stringify(now[id])}`;
        const [before, after] = [mastersOf(stage), mastersOf(house.stage)];
        const master = Object.keys(before).find((one) => after[one] !== undefined && after[one] !== before[one]);
        return master && `${master} went from ${before[master]} to ${after[master]}`;
      };
    },
  },
  {
    sentence: 'What is undone, or recalled as it was saved, is as before',
    watch(house, step) {
      const { show, stage } = house;
      // A song that runs goes on meanwhile, and sooner where an edit has shortened its cue.
      const running = stage && stage.playback.followRemaining !== null ? stage.listId : undefined;
      const places = () => house.stage?.playback.places.filter(([listId]) => listId !== running) ?? [];
      const facts = () => [house.chosen, Object.fromEntries(places())];
      const before = facts();
      return () =>
        !isRoundTrip(step) || (isSameShow(show, house.show) && sameContent(before, facts()))
          ? undefined
          : `show, GO’s list or a list’s place is another`;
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
