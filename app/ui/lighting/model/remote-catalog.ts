import type { FixtureAttribute } from '../../../shared/lighting/attributes.ts';
import { layoutCueTimeline, timelinePositionMs } from '../../../shared/lighting/cue-timeline.ts';
import { fixtureHasAttribute } from '../../../shared/lighting/fixtures.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingLook, LightingShow } from '../../../shared/lighting/show.ts';
import { isUnitNumber } from '../../../shared/lighting/values.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { RemoteItem } from '../../../shared/remote-state.ts';
import { catalogOf } from '../../shell/model/remote-area.ts';
import { lightsOf, stageLookOf } from './programmer.ts';

type Report = Pick<LightingEngineSnapshot, 'playback' | 'timelineClock'>;

/** Scenes and timelines share one list. */
const MOST_OF_A_KIND = 100;
const LONGEST_TIME_MS = 1e12;
/** A finer position would send the whole view anew with every report. */
const POSITION_STEP_MS = 100;

export function buildRemoteLightingCatalog(show: LightingShow) {
  const scenes = catalogOf(show.scenes, ({ id, name }) => ({ id: `scene:${id}`, name }), MOST_OF_A_KIND);
  const timelines = catalogOf(
    show.cueLists,
    (list) => ({
      id: `timeline:${list.id}`,
      name: `Timeline · ${list.name}`,
      loop: list.loop ?? false,
      duration: Math.min(LONGEST_TIME_MS, layoutCueTimeline(list).at(-1)?.end ?? 0),
    }),
    MOST_OF_A_KIND,
  );
  const fixtures = catalogOf(show.fixtures, ({ id, name, universe, address, group }) => ({
    id,
    name,
    detail: `U${universe} · DMX ${address} · ${group}`,
  }));
  return { items: [...scenes, ...timelines], fixtures };
}

export function listRemoteFixtureChannels(
  show: LightingShow,
  fixtureId: string,
  programmer: LightingLook,
  played: LightingLook | undefined,
): readonly RemoteItem[] {
  return lightsOf(show, [fixtureId]).flatMap(({ fixture, profile }) => {
    const levels = stageLookOf({ ...show, fixtures: [fixture] }, played, programmer)[fixtureId];
    const channel = (attribute: FixtureAttribute): RemoteItem => ({
      id: attribute,
      name: profile.faders?.[attribute]?.label ?? attribute,
      value: levels?.[attribute] ?? 0,
    });
    const channels = catalogOf(profile.channels, ({ attribute, coarse }) => ({
      ...channel(attribute),
      detail: `DMX ${fixture.address + coarse - 1}`,
    }));
    // Without a level, the colours of a light that has no dimmer of its own stay dark.
    return profile.virtualIntensity ? [channel('intensity'), ...channels] : channels;
  });
}

export function applyRemoteChannelValue(
  show: LightingShow,
  programmer: LightingLook,
  fixtureId: string,
  attribute: string,
  value: number,
): LightingLook {
  refuseUnless(
    fixtureHasAttribute(show, fixtureId, attribute) && isUnitNumber(value),
    'Fixture or channel changed; select it again',
  );
  return { ...programmer, [fixtureId]: { ...programmer[fixtureId], [attribute]: value } };
}

/** As the desk shows it, also of a list that waits for GO. */
export function remotePosition(show: LightingShow, { timelineClock: clock, playback }: Report): number {
  const list = show.cueLists.find(({ id }) => id === playback.listId);
  const elapsed = clock?.elapsedMs ?? (list ? timelinePositionMs(list, playback) : 0);
  const position = clock?.loop && clock.durationMs > 0 ? elapsed % clock.durationMs : elapsed;
  return Math.max(0, Math.round(position / POSITION_STEP_MS) * POSITION_STEP_MS);
}
