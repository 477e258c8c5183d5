import { Button, Column, Disclosure, Row, Select, TextField, withDeleteConfirmation } from '../../../kit/index.ts';
import { outputWindows } from '../../../outputs/engine/output-windows.ts';
import { FOLLOW_MAIN, fixedOutputChannels, INDEPENDENT } from '../../../outputs/model/channels.ts';
import { displayIdFor, displayLabel } from '../../../outputs/model/displays.ts';
import { outputFeedLabel, outputFeeds, receiverFeed } from '../../../outputs/model/feed.ts';
import type { OutputChannel } from '../../../outputs/model/output-channel.ts';
import { removeOutputChannel, setOutputContent, updateOutputChannel } from '../../../outputs/operations/channels.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';

/** One output: what it shows, how, and where. */
export function ChannelCard({ channel }: { readonly channel: OutputChannel }) {
  const { id, label, feed, displayId = '', content, contentCueId = FOLLOW_MAIN } = channel;
  const shell = useShell();
  const windows = useEngine(outputWindows);
  const playlists = useSelected(({ queue }) => queue.playlists);
  const displays = useSelected(({ outputs }) => outputs.displays);
  const removable = useSelected(({ outputs }) => outputs.channels.length > fixedOutputChannels.length);
  const remove = withDeleteConfirmation(useRun(removeOutputChannel, id), `Remove output: ${label}`);
  return (
    <Disclosure name="output-channel" aria-label={label} title={label} state={outputFeedLabel(feed)}>
      <Column gap={8}>
        <TextField
          label="Output name"
          value={label}
          onChange={({ target }) => shell.run(updateOutputChannel, id, { label: target.value })}
        />
        <Select
          label="Content"
          value={content ? INDEPENDENT : contentCueId}
          onChange={({ target }) => shell.run(setOutputContent, channel, target.value)}
        >
          <option value={FOLLOW_MAIN}>Follow Main Program</option>
          {content && <option value={INDEPENDENT}>Independent program snapshot</option>}
          {playlists.map((playlist) => (
            <optgroup key={playlist.id} label={playlist.name}>
              {playlist.cues.map((cue) => (
                <option key={cue.id} value={cue.id}>
                  {cue.title}
                </option>
              ))}
            </optgroup>
          ))}
        </Select>
        <Select
          label="Feed treatment"
          value={feed}
          onChange={({ target }) => shell.run(updateOutputChannel, id, { feed: receiverFeed(target.value) })}
        >
          {outputFeeds.map((one) => (
            <option key={one} value={one}>
              {outputFeedLabel(one)}
            </option>
          ))}
        </Select>
        <Select
          label="Monitor"
          value={displayId}
          onChange={({ target }) => shell.run(updateOutputChannel, id, { displayId: target.value || undefined })}
        >
          <option value="">Choose after opening</option>
          {displays.map((display, index) => (
            <option key={displayIdFor(display, index)} value={displayIdFor(display, index)}>
              {displayLabel(display, index)}
            </option>
          ))}
        </Select>
        <Row wrap>
          <Button onClick={() => void windows.openOutputChannelWindow(channel)}>Open output</Button>
          <Button onClick={() => void windows.copyChannelLink(channel)}>Copy link</Button>
          {removable && <Button onClick={remove}>Remove</Button>}
        </Row>
      </Column>
    </Disclosure>
  );
}
