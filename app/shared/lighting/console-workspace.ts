import { type Check, isFlag, isOneOf, isTextUpTo, isWholeWithin } from '../check.ts';
import { asRecord, isRecord } from '../record.ts';
import { type FixtureAttribute, fixtureAttributes } from './attributes.ts';
import { type FadeCurve, isFadeCurve } from './fade.ts';
import { type GroupLevels, showGroups } from './fixtures.ts';
import { mergeLooks } from './looks.ts';
import { type LightingLook, type ShowPatch, UNIVERSES } from './show.ts';
import { isLookOf } from './validate-show.ts';
import { isList, isUnitNumber } from './values.ts';

export const consoleSections = [
  'Live Console',
  'Fixtures / Patch',
  'Fixture Profiles',
  'Smart Lights',
  'Programmer',
  'Scenes',
  'Palettes',
  'Cue Lists',
  'Effects',
  'Media Timeline',
  'MIDI / Connections',
  'Diagnostics',
  'Profile Editor',
] as const;
export type ConsoleSection = (typeof consoleSections)[number];

/** How the lighting console stands around its show: what is selected and set, and what its forms hold. */
export type LightingWorkspaceState = {
  readonly section: ConsoleSection;
  readonly selected: readonly string[];
  readonly programmer: LightingLook;
  readonly groupLevels: GroupLevels;
  readonly master: number;
  readonly blackout: boolean;
  readonly advanced: boolean;
  readonly worksheetOpen: boolean;
  // For the next scene.
  readonly sceneName: string;
  readonly fadeMs: number;
  readonly fadeCurve: FadeCurve;
  // What the next palette takes of the look.
  readonly includeDiscrete: boolean;
  readonly mask: readonly FixtureAttribute[];
  // For the next light.
  readonly profileId: string;
  readonly universe: number;
  readonly fixtureName: string;
  readonly group: string;
  readonly query: string;
  readonly profileJson: string;
};

export const defaultConsoleWorkspace = (): LightingWorkspaceState => ({
  section: 'Live Console',
  selected: [],
  programmer: {},
  groupLevels: {},
  master: 1,
  blackout: false,
  advanced: false,
  worksheetOpen: false,
  sceneName: 'New scene',
  fadeMs: 1500,
  fadeCurve: 'linear',
  includeDiscrete: true,
  mask: fixtureAttributes,
  profileId: 'generic-dimmer',
  universe: 1,
  fixtureName: 'Fixture 1',
  group: 'Stage',
  query: '',
  profileJson: '',
});

/** The levels of those groups that the show still has. */
export function groupLevelsOf(show: Pick<ShowPatch, 'fixtures'>, levels: unknown): GroupLevels {
  const given = new Map(isRecord(levels) ? Object.entries(levels) : []);
  return Object.fromEntries(
    showGroups(show).flatMap((group) => {
      const level = given.get(group);
      return isUnitNumber(level) ? [[group, level]] : [];
    }),
  );
}

/** Never fails: whatever doesn't fit the show takes its default. */
export function restoreConsoleWorkspace(value: unknown, show: ShowPatch): LightingWorkspaceState {
  const saved = asRecord(value);
  const defaults = defaultConsoleWorkspace();
  const field = <K extends keyof LightingWorkspaceState>(name: K, fits: Check<LightingWorkspaceState[K]>) => {
    const given = saved[name];
    return fits(given) ? given : defaults[name];
  };
  const { selected, programmer, mask } = saved;
  return {
    section: field('section', isOneOf(consoleSections)),
    selected: isList(selected) ? show.fixtures.map(({ id }) => id).filter((id) => selected.includes(id)) : [],
    programmer: isLookOf(show, programmer) ? mergeLooks(programmer) : {},
    groupLevels: groupLevelsOf(show, saved.groupLevels),
    master: field('master', isUnitNumber),
    blackout: field('blackout', isFlag),
    advanced: field('advanced', isFlag),
    worksheetOpen: field('worksheetOpen', isFlag),
    sceneName: field('sceneName', isTextUpTo(160)),
    fadeMs: field('fadeMs', isWholeWithin(0, 60_000)),
    fadeCurve: field('fadeCurve', isFadeCurve),
    includeDiscrete: field('includeDiscrete', isFlag),
    mask: isList(mask) ? fixtureAttributes.filter((attribute) => mask.includes(attribute)) : defaults.mask,
    profileId: field('profileId', isOneOf(show.profiles.map(({ id }) => id))),
    universe: field('universe', isWholeWithin(1, UNIVERSES)),
    fixtureName: field('fixtureName', isTextUpTo(160)),
    group: field('group', isTextUpTo(160)),
    query: field('query', isTextUpTo(160)),
    profileJson: field('profileJson', isTextUpTo(65_536)),
  };
}
