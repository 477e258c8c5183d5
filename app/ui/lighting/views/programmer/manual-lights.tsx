/*
 * Shows the extra controls and warnings for lights patched as plain numbered DMX channels. It
 * draws nothing unless the show has manual channels; otherwise it warns about lights that lost
 * some controls, explains how output behaves, and offers each light a choice of dimmer channel.
 * Repairs and dimmer choices go straight to the console, so no state is kept here.
 */
import { memo } from 'react';
import { isManualChannelAttribute } from '../../../../shared/lighting/attributes.ts';
import type { PatchedLight } from '../../../../shared/lighting/fixtures.ts';
import { profileHasAttribute } from '../../../../shared/lighting/profiles.ts';
import { Button, Choice, Grid, Notice } from '../../../kit/index.ts';
import { restoreMissingChannels, setGroupDimmerChannel } from '../../engine/programmer-edits.ts';
import { isManualProfile } from '../../model/manual-lights.ts';
import { hasManualChannels, manualPreviewOnly } from '../../model/programmer.ts';
import css from '../lighting.module.css';
import { useCompanionStatus, useConsole, useShow } from '../use-desk.ts';

/** What the selected lights need whose channels have no known function. */
export function ManualLights({ lights }: { readonly lights: readonly PatchedLight[] }) {
  const desk = useConsole();
  const show = useShow();
  // Depends on the show and the companion's status together, and decides which of the two
  // explanations appears below.
  const previewOnly = useCompanionStatus((status) => manualPreviewOnly(show, status));
  // Has to come after the hooks, which React needs in the same order on every render. The test
  // looks at the whole show, so the note on output also appears when no manual light is selected.
  if (!hasManualChannels(show)) return null;
  // The footprint still counts channels whose control was removed. A manual light with a footprint
  // of 8 and 6 channels left is listed, and its notice offers to restore them.
  const incomplete = lights.filter(
    ({ profile }) => isManualProfile(profile) && profile.channels.length < profile.footprint,
  );
  return (
    <>
      {incomplete.map(({ fixture: { id, name }, profile }) => (
        <Notice
          key={id}
          tone="warn"
          action={<Button onClick={() => restoreMissingChannels(desk, id)}>Restore missing channels for {name}</Button>}
        >
          {name}: {profile.channels.length} controls across {profile.footprint} DMX channels. Some channel controls were
          removed.
        </Notice>
      ))}
      <p className={css.note}>
        Manual DMX channels: saved fader levels go out as soon as output is on.{' '}
        {previewOnly
          ? 'Update the local companion for physical manual-channel output; this page currently previews only.'
          : 'Blackout zeros the chosen dimmer, or without one all channels of the light.'}
      </p>
      <Grid least={220}>
        {lights.map((light) => (
          <GroupDimmer key={light.fixture.id} {...light} />
        ))}
      </Grid>
    </>
  );
}

/**
 * The light is spread into separate props, so memo compares fixture and profile one by one and a
 * new wrapper around the same two objects causes no render. The first option has the value
 * undefined, which takes back an earlier choice; it reads as Intensity if the profile has that
 * attribute.
 */
const GroupDimmer = memo(({ fixture, profile }: PatchedLight) => {
  const desk = useConsole();
  const channels = profile.channels.filter(({ attribute }) => isManualChannelAttribute(attribute));
  // A light without numbered channels has nothing to choose from, so it gets no field.
  if (channels.length === 0) return null;
  return (
    <Choice
      label={`Group dimmer for ${fixture.name}`}
      aria-label={`${fixture.name} group dimmer channel`}
      of={[
        [undefined, profileHasAttribute(profile, 'intensity') ? 'Intensity' : 'Choose the light’s dimmer channel…'],
        ...channels.map(
          ({ attribute, coarse }) =>
            [attribute, `CH ${coarse} / ${profile.faders?.[attribute]?.label ?? 'manual channel'}`] as const,
        ),
      ]}
      value={fixture.groupIntensityAttribute}
      onValue={(attribute) => setGroupDimmerChannel(desk, fixture.id, attribute)}
    />
  );
});
