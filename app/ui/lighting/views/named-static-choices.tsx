import { discreteAttribute } from '../../../shared/lighting/attributes.ts';
import type { DiscreteSlot } from '../../../shared/lighting/named-ranges.ts';
import type { PatchedFixture } from '../../../shared/lighting/show.ts';
import { Column, Grid, Group, Notice, Select } from '../../kit/index.ts';
import { setNamedChoice } from '../engine/programmer-edits.ts';
import css from './lighting.module.css';
import { useConsole, useDesk, useSelectedLights } from './use-desk.ts';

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
          <Choice key={`${fixture.id} ${slot.slot}`} fixture={fixture} slot={slot} />
        ))}
      </Grid>
    </Group>
  );
}

function Choice({ fixture, slot }: { readonly fixture: PatchedFixture; readonly slot: DiscreteSlot }) {
  const desk = useConsole();
  const attribute = discreteAttribute(slot.slot);
  const level = useDesk(({ workspace }) => workspace.programmer[fixture.id]?.[attribute]);
  return (
    <Column gap={2}>
      <Select
        label={`${fixture.name} / ${slot.label}`}
        aria-label={`${fixture.name} ${slot.label} choice`}
        value={level ?? ''}
        onChange={({ target: { value } }) =>
          setNamedChoice(desk, fixture.id, attribute, value === '' ? undefined : Number(value))
        }
      >
        <option value="">Unset / use playback or home</option>
        {slot.choices.map(({ label, value }) => (
          <option key={value} value={value / 255}>
            {label} / byte {value}
          </option>
        ))}
      </Select>
      <small className={css.note}>
        Home {slot.home} / blackout {slot.blackout}
      </small>
    </Column>
  );
}
