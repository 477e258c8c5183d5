/*
 * Draws the settings form of one destination. It keeps no draft of its own: the fields show values
 * of the destination prop, and an edit runs an operation on the shell with the destination's id,
 * after which the new value has to come back through the prop. Two small helpers build the fields
 * that differ in name alone, and a Facebook destination gets a further part for choosing its Page.
 */
import type { ChangeEvent } from 'react';
import {
  Button,
  Choice,
  Column,
  Disclosure,
  Grid,
  NumberField,
  Row,
  StatusLine,
  TextArea,
  TextField,
} from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { platformAccounts } from '../../engine/platform-accounts.ts';
import type { StreamDestination } from '../../model/destination.ts';
import { streamPlatforms } from '../../model/platforms.ts';
import { destinationChoices } from '../../model/setting-choices.ts';
import { changeDestinationPlatform, updateDestination } from '../../operations/destinations.ts';
import css from '../streaming.module.css';

type FieldsProps = { readonly destination: StreamDestination };
/**
 * The destination's fields that are typed as text. Together with the type of `text` below, this
 * keeps a mistyped field name from compiling.
 */
type Words = 'ingestUrl' | 'streamKey' | 'backupUrl' | 'broadcastTitle' | 'broadcastDescription' | 'scheduledAt';

/** What is needed to send stands open; what a platform wants to know of the event lies in a drawer. */
export function DestinationFields({ destination }: FieldsProps) {
  const shell = useShell();
  const { id, platform, bitrate, scheduleMode } = destination;
  // One field name picks three things: the value shown, the list of choices and the key written.
  // `choice('Latency', 'latency')` shows `destination.latency`, lists `destinationChoices.latency`
  // and sends `{ latency: value }`.
  const choice = (label: string, field: keyof typeof destinationChoices) => (
    <Choice<string>
      label={label}
      value={destination[field]}
      of={destinationChoices[field]}
      onValue={(value) => shell.run(updateDestination, id, { [field]: value })}
    />
  );
  // Gives the props that the text fields share. The words serve as placeholder and as accessible
  // name, since a placeholder is gone from sight once something is typed.
  const text = (words: string, field: Words) => ({
    'aria-label': words,
    placeholder: words,
    value: destination[field],
    // Typed for both elements because the same props are spread on single-line fields and on the
    // text area. Each change event sends just the one field, so the other settings are not part of
    // the update.
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      shell.run(updateDestination, id, { [field]: target.value }),
  });
  // The platform has an operation of its own, while the other fields here go through
  // `updateDestination`. The time field is drawn for a scheduled start alone; switching the start
  // back hides it, but nothing here clears the stored time.
  return (
    <>
      <TextField {...text('RTMP or RTMPS ingest URL', 'ingestUrl')} spellCheck={false} />
      <TextField {...text('Stream key', 'streamKey')} type="password" autoComplete="off" />
      <div className={css.format}>
        <Choice
          label="Platform"
          value={platform}
          of={streamPlatforms.map((template) => [template.platform, template.name])}
          onValue={(next) => shell.run(changeDestinationPlatform, id, next)}
        />
        {choice('Resolution', 'resolution')}
        <NumberField
          label="Bitrate"
          min={800}
          step={100}
          value={bitrate}
          onValue={(typed) => shell.run(updateDestination, id, { bitrate: typed })}
        />
      </div>
      {platform === 'facebook' && <FacebookPage destination={destination} />}
      <Disclosure title="Broadcast details">
        <Column gap={8}>
          <TextField {...text('Broadcast title', 'broadcastTitle')} />
          <TextArea {...text('Broadcast description', 'broadcastDescription')} rows={2} />
          <Grid least={130} gap={8}>
            {choice('Visibility', 'visibility')}
            {choice('Audience', 'audience')}
            {choice('Latency', 'latency')}
            {choice('Start', 'scheduleMode')}
          </Grid>
          {scheduleMode === 'scheduled' && (
            <TextField {...text('Scheduled time', 'scheduledAt')} label="Scheduled time" type="datetime-local" />
          )}
          <TextField {...text('Backup RTMP URL, optional', 'backupUrl')} spellCheck={false} />
        </Column>
      </Disclosure>
    </>
  );
}

/**
 * Lets the user choose which Facebook Page a destination belongs to. A destination without a saved
 * Page gets the empty id, which matches the first entry, "Choose a Page…".
 */
function FacebookPage({ destination: { id, facebookPageId = '' } }: FieldsProps) {
  const shell = useShell();
  const accounts = useEngine(platformAccounts);
  // The list, its loading flag and its status are shared by all Facebook destinations; the chosen
  // Page id belongs to this destination.
  const { facebookPages, connections, preparingIds } = useSelected((state) => state.streaming);
  const { pages, loading, status } = facebookPages;
  // A choice writes the Page id and the visibility "page" in one update, so the two change
  // together. The field is locked while this destination is being prepared. Drawing this part does
  // not fetch the Pages: the button does, and it needs a connected account and no load under way.
  return (
    <Column>
      <Row wrap style={{ alignItems: 'flex-end' }}>
        <Choice
          grow
          label="Facebook Page"
          style={{ minWidth: 140 }}
          of={[['', 'Choose a Page…'], ...pages.map((page) => [page.id, page.name] as const)]}
          value={facebookPageId}
          missing="Saved Page unavailable — refresh or reconnect"
          disabled={preparingIds.includes(id)}
          onValue={(pageId) => shell.run(updateDestination, id, { facebookPageId: pageId, visibility: 'page' })}
        />
        <Button disabled={!connections.facebook.connected || loading} onClick={() => accounts.loadFacebookPages()}>
          {loading ? 'Loading Pages…' : 'Refresh Facebook Pages'}
        </Button>
      </Row>
      <StatusLine>{status}</StatusLine>
      <p className={css.hint}>
        Page broadcasts become visible when video is sent. Prepare leaves this destination off. Direct setup supports
        Now; prepare scheduled events in Facebook Live Producer.
      </p>
    </Column>
  );
}
