/*
 * Shows one output channel as a collapsible card whose fields write straight back to the shared
 * state. Name and feed go through the channel update and content through its own operation, while
 * the monitor choice and the window buttons go to the output windows engine. Apart from whether
 * the card is open, it keeps no state of its own, so what it shows follows the channel it is
 * given.
 */
import { useState } from 'react';
import { Button, Choice, Column, Disclosure, NameField, Row, withDeleteConfirmation } from '../../../kit/index.ts';
import { outputWindows } from '../../../outputs/engine/output-windows.ts';
import { FOLLOW_MAIN, INDEPENDENT, isFixedOutput } from '../../../outputs/model/channels.ts';
import { displayIdFor, displayLabel } from '../../../outputs/model/displays.ts';
import { outputFeedLabel, outputFeeds } from '../../../outputs/model/feed.ts';
import type { OutputChannel } from '../../../outputs/model/output-channel.ts';
import { displayWithId } from '../../../outputs/model/program-display.ts';
import { removeOutputChannel, setOutputContent, updateOutputChannel } from '../../../outputs/operations/channels.ts';
import { cueWithId } from '../../../queue/model/playlists.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';

/** One output: what it shows, how, and where. */
export function ChannelCard({ channel }: { readonly channel: OutputChannel }) {
  // A channel without `contentCueId` counts as following Main. `content` outranks both: with a
  // snapshot present the choice shows `INDEPENDENT`, whatever cue id is stored, and only then is
  // that option listed.
  const { id, label, feed, displayId, content, contentCueId = FOLLOW_MAIN } = channel;
  // Also decides whether the cues are offered at all. In a closed card the chosen cue is not among
  // the options, so the `missing` text looks its title up in the full playlists and says "Deleted
  // cue" only if it isn't there either.
  const [open, setOpen] = useState(false);
  const shell = useShell();
  const windows = useEngine(outputWindows);
  const playlists = useSelected(({ queue }) => queue.playlists);
  // The position in this list goes into both id and label of a monitor. A saved `displayId` that
  // matches no display stays the value, with "Monitor unavailable" as its text; an empty one
  // becomes `undefined`, which is "Choose after opening".
  const displays = useSelected(({ outputs }) => outputs.displays);
  // Built for fixed outputs too, although they get no Remove button: `useRun` is a hook and must
  // be called on each render.
  const remove = withDeleteConfirmation(useRun(removeOutputChannel, id), `Remove output: ${label}`);
  return (
    <Disclosure
      name="output-channel"
      aria-label={label}
      title={label}
      state={outputFeedLabel(feed)}
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
    >
      <Column gap={8}>
        <NameField
          label="Output name"
          value={label}
          onValue={(name) => shell.run(updateOutputChannel, id, { label: name })}
        />
        <Choice
          label="Content"
          of={[
            [FOLLOW_MAIN, 'Follow Main Program'],
            ...(content ? [[INDEPENDENT, 'Independent program snapshot'] as const] : []),
            // After years they are thousands, in each card.
            ...(open ? playlists : []).map(({ name, cues }) => ({
              group: name,
              of: cues.map((cue) => [cue.id, cue.title] as const),
            })),
          ]}
          value={content ? INDEPENDENT : contentCueId}
          missing={cueWithId({ playlists }, contentCueId)?.title ?? 'Deleted cue'}
          onValue={(chosen) => shell.run(setOutputContent, channel, chosen)}
        />
        <Choice
          label="Feed treatment"
          of={outputFeeds.map((one) => [one, outputFeedLabel(one)] as const)}
          value={feed}
          onValue={(chosen) => shell.run(updateOutputChannel, id, { feed: chosen })}
        />
        <Choice
          label="Monitor"
          of={[
            [undefined, 'Choose after opening'],
            ...displays.map((display, index) => [displayIdFor(display, index), displayLabel(display, index)] as const),
          ]}
          value={displayWithId(displays, displayId)?.id ?? (displayId || undefined)}
          missing="Monitor unavailable"
          onValue={(chosen) => void windows.chooseChannelDisplay(channel, chosen)}
        />
        <Row wrap>
          <Button onClick={() => void windows.openOutputChannelWindow(channel)}>Open output</Button>
          <Button onClick={() => void windows.copyChannelLink(channel)}>Copy link</Button>
          {!isFixedOutput(channel) && <Button onClick={remove}>Remove</Button>}
        </Row>
      </Column>
    </Disclosure>
  );
}
