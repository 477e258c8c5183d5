/*
 * Sums up how ready a saved show is, using nothing but its data. runOfflineShowChecks validates
 * the show first, and that result decides the rest: a show with faults yields a single blocked
 * check and zero counts, while a valid one gains the further checks built from those counts.
 * Matters that need real equipment come out as unverified or attention here, never as a pass.
 */
import type { ConsoleSection } from '../../../../shared/lighting/console-workspace.ts';
import { genericExampleProfiles } from '../../../../shared/lighting/profiles.ts';
import type { LightingShow } from '../../../../shared/lighting/show.ts';
import { validateLightingShow } from '../../../../shared/lighting/validate-show.ts';
import { isEmptyLook } from './palette-edits.ts';

export type OfflineShowCheck = {
  readonly id: string;
  readonly label: string;
  /**
   * `blocked` is set just by failed validation, `attention` marks something absent or generic, and
   * `unverified` marks what the show's data can't settle.
   */
  readonly state: 'pass' | 'attention' | 'blocked' | 'unverified';
  readonly detail: string;
  /** Where it is seen to. */
  readonly view: ConsoleSection;
};

type Counts = Readonly<Record<'fixtures' | 'universes' | 'scenes' | 'effects' | 'midiMappings', number>>;

export type OfflineShowChecksReport = {
  readonly version: 1;
  readonly scope: 'offline-show-checks-only';
  readonly checks: readonly OfflineShowCheck[];
  readonly counts: Counts;
  /**
   * The literal type `false` keeps a report from claiming that hardware was tested.
   */
  readonly hardwareVerified: false;
};

/** What can be said of a show without any device. */
export function runOfflineShowChecks(show: LightingShow): OfflineShowChecksReport {
  const faults = validateLightingShow(show);
  const isValid = faults.length === 0;
  // An empty fault list joins to an empty string, which is falsy, so `||` puts the success text in
  // its place.
  const schema: OfflineShowCheck = {
    id: 'schema',
    label: 'Show and patch validation',
    state: isValid ? 'pass' : 'blocked',
    detail: faults.join('; ') || 'Saved show references, patch overlaps and channel bounds pass validation',
    view: 'Fixtures / Patch',
  };
  const counts = countsOf(isValid ? show : { fixtures: [], scenes: [], effects: [], midiBindings: [] });
  // The further checks read fixtures, scenes and palettes, so they are made just for a show that
  // has passed validation.
  const checks = isValid ? [schema, ...furtherChecks(show, counts)] : [schema];
  return { version: 1, scope: 'offline-show-checks-only', checks, counts, hardwareVerified: false };
}

/**
 * Universes are counted once however many lights share them: lights on universes 1, 1 and 2 give 3
 * fixtures and 2 universes.
 */
const countsOf = (show: Pick<LightingShow, 'fixtures' | 'scenes' | 'effects' | 'midiBindings'>): Counts => ({
  fixtures: show.fixtures.length,
  universes: new Set(show.fixtures.map(({ universe }) => universe)).size,
  scenes: show.scenes.length,
  effects: show.effects.length,
  midiMappings: show.midiBindings.length,
});

function furtherChecks(show: LightingShow, { fixtures, universes, scenes, midiMappings }: Counts): OfflineShowCheck[] {
  // Counts lights, not profiles: three lights on one generic profile give 3.
  const generic = show.fixtures.filter(({ profileId }) =>
    genericExampleProfiles.some(({ id }) => id === profileId),
  ).length;
  // A scene that holds nothing but palette references isn't empty. An absent `paletteIds` and an
  // empty list are treated alike.
  const empty = show.scenes.filter(({ look, paletteIds }) => isEmptyLook(look) && !paletteIds?.length).length;
  return [
    {
      id: 'fixtures',
      label: 'Patched lights',
      state: fixtures > 0 ? 'pass' : 'attention',
      detail: `${fixtures} lights across ${universes} universes`,
      view: 'Fixtures / Patch',
    },
    {
      id: 'profiles',
      label: 'Fixture profile evidence',
      state: generic > 0 || fixtures === 0 ? 'attention' : 'unverified',
      detail:
        generic > 0
          ? `${generic} lights use generic example profiles; exact real-fixture channel maps are not verified`
          : 'Imported/custom profiles still require model, mode and physical channel verification',
      view: 'Fixture Profiles',
    },
    {
      id: 'scenes',
      label: 'Scene library',
      state: scenes > 0 && empty === 0 ? 'pass' : 'attention',
      detail: `${scenes} saved scenes${empty > 0 ? ` / ${empty} contain no recorded values or palette references` : ''}`,
      view: 'Scenes',
    },
    {
      id: 'midi',
      label: 'MIDI assignments',
      state: midiMappings > 0 ? 'unverified' : 'attention',
      detail: `${midiMappings} saved mappings / device permissions, response and reconnect require a controller rehearsal`,
      view: 'MIDI / Connections',
    },
    {
      id: 'hardware',
      label: 'Physical output verification',
      state: 'unverified',
      detail:
        'USB/venue output remains locked; fixture response, blackout, cable loss and Windows/Mac hardware checks are not verified',
      view: 'MIDI / Connections',
    },
    {
      id: 'load',
      label: 'Live-load rehearsal',
      state: 'unverified',
      detail:
        'Offline timing checks do not verify concurrent streaming/audio/video load or a sustained venue rehearsal',
      view: 'Diagnostics',
    },
  ];
}
