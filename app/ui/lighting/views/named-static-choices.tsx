import { discreteAttribute } from '../../../shared/lighting/attributes.ts';
import type { DiscreteSlot } from '../../../shared/lighting/named-ranges.ts';
import type { PatchedFixture } from '../../../shared/lighting/show.ts';
import { Choice, Column, Grid, Group, Notice } from '../../kit/index.ts';
import { setNamedChoice } from '../engine/programmer-edits.ts';
import css from './lighting.module.css';
import { useConsole, useDesk, useSelectedLights } from './use-desk.ts';

/** Told before such a light is there: it takes the whole rig off the wire. */
export const SimulationOnlyNotice = () => (
  <Notice tone="warn">
    This profile has named choices. Once a light with it is patched, the whole show plays in simulation only, and no
    real light gets DMX.
  </Notice>
);

/** Colour wheels, gobos and the like of the selected lights, set by name. */
export function NamedStaticChoices() {
  const slots = useSelectedLights().flatMap(({ fixture, profile }) =>
    (profile.discreteSlots ?? []).map((slot) => ({ fixture, slot })),
  );
  if (slots.length === 0) return null;
  const quarantined = slots.reduce((sum, { slot }) => sum + (slot.quarantinedRanges?.length ?? 0), 0);
  return (
    <Group title="Named static choices / simulation only">
      <p className={css.note}>
        Choices switch at the end of a scene fade. Home and blackout use the explicitly documented bytes. These profiles
        cannot arm USB or network show output.
      </p>
      {quarantined > 0 && (
        <Notice tone="warn">
          {quarantined} documented hazardous {quarantined === 1 ? 'range is' : 'ranges are'} quarantined and unavailable
          to the programmer, scenes, effects and MIDI.
        </Notice>
      )}
      <Grid least={220} gap={10} data-context-actions>
        {slots.map(({ fixture, slot }) => (
          <SlotChoice key={`${fixture.id} ${slot.slot}`} fixture={fixture} slot={slot} />
        ))}
      </Grid>
    </Group>
  );
}

function SlotChoice({ fixture, slot }: { readonly fixture: PatchedFixture; readonly slot: DiscreteSlot }) {
  const desk = useConsole();
  const attribute = discreteAttribute(slot.slot);
  const level = useDesk(({ workspace }) => workspace.programmer[fixture.id]?.[attribute]);
  return (
    <Column gap={2}>
      <Choice
        label={`${fixture.name} / ${slot.label}`}
        aria-label={`${fixture.name} ${slot.label} choice`}
        of={[
          [undefined, 'Unset / use playback or home'],
          ...slot.choices.map(({ label, value }) => [value / 255, `${label} / byte ${value}`] as const),
        ]}
        value={level}
        onValue={(chosen) => setNamedChoice(desk, fixture.id, attribute, chosen)}
      />
      <small className={css.note}>
        Home {slot.home} / blackout {slot.blackout}
      </small>
    </Column>
  );
}
