import { Button, Choice, NameField, Panel, Row, Switch } from '../../kit/index.ts';
import type { PresetChoice } from '../model/presets.ts';
import { LONGEST_NAME, MOST_VENUES } from '../model/venue.ts';
import { addVenue, applyPreset, chooseVenue, lockVenue, renameVenue } from '../operations/edit-layouts.ts';
import { useVenue } from './use-screens.ts';

const presetLabels: Readonly<Record<PresetChoice, string>> = {
  '3+2': '3 audience + 2 stage',
  '2+1': '2 audience + 1 stage',
  single: 'Single screen',
  custom: 'Custom layout',
};

export function VenuePanel() {
  const { venues, layouts, venue, editable } = useVenue();
  const { collection, preset, storageError } = layouts;
  const blocked = storageError !== null;
  return (
    <Panel
      title="Venue"
      tools={
        <Switch
          label="Lock layout"
          checked={venue.locked}
          disabled={blocked}
          onChange={({ target }) => venues.edit(lockVenue, target.checked)}
        />
      }
    >
      <Row>
        <Choice
          grow
          aria-label="Venue"
          disabled={blocked}
          of={collection.venues.map(({ id, name }) => [id, name] as const)}
          value={venue.id}
          onValue={(id) => venues.edit(chooseVenue, id)}
        />
        <Button disabled={!editable || collection.venues.length >= MOST_VENUES} onClick={() => venues.edit(addVenue)}>
          New venue
        </Button>
      </Row>
      <NameField
        label="Venue name"
        maxLength={LONGEST_NAME}
        value={venue.name}
        disabled={!editable}
        onValue={(name) => venues.edit(renameVenue, name)}
      />
      <Choice
        label="Layout preset"
        disabled={!editable}
        of={presetLabels}
        value={preset}
        onValue={(preset) => venues.layouts.change({ preset })}
      />
      <Button disabled={!editable || preset === 'custom'} onClick={() => venues.edit(applyPreset)}>
        Apply preset
      </Button>
    </Panel>
  );
}
