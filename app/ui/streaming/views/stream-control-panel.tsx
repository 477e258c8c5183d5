/*
 * Draws the panel that starts and stops the broadcast and the local recording. Going live and
 * stopping everything run through the stream control engine, while the recording card talks to the
 * local recorder and the recording shelf directly. None of the handlers changes what is drawn
 * here: each part reads the shared streaming state and is drawn again when the engines' work shows
 * up there. The program card only reads, and names the cue and source that would be sent.
 */
import { Trash2 } from 'lucide-react';
import { desktopDownloads } from '../../../shared/desktop-downloads.ts';
import { downloadVersionTag } from '../../control/model/build.ts';
import { Badge, Button, Column, Icon, Notice, Row, StatusLine, withDeleteConfirmation } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { localRecorder } from '../engine/recording/local-recorder.ts';
import { recordingShelf } from '../engine/recording/recording-shelf.ts';
import { streamControl } from '../engine/stream-control.ts';
import { streamOutput, streamSourceLabel } from '../model/stream-picture.ts';
import { CopySetupButton } from './copy-setup-button.tsx';
import { Elapsed, SendBadge } from './signs.tsx';
import css from './streaming.module.css';

/** The buttons stand first: nothing that comes and goes moves them. */
export function StreamControlPanel() {
  const { live, status, encoderStatus, lastError, encoderReady, settings } = useSelected((state) => state.streaming);
  // One message can stand in several fields, so status is left out when it equals the error, and
  // the encoder's text when it equals status. With all three the same, the operator reads it once,
  // as the error. The element with the status role stays in the page even when empty, because
  // screen readers announce changes inside a region they already know. The repair note needs three
  // things together: no ready encoder, nothing live, and 'corvellan' as the chosen encoder.
  return (
    <WindowPanel
      id="streaming-control"
      label="Stream Control"
      overline="Go Live"
      title={live ? 'Sending Program' : 'Stream Control'}
      tools={<SendBadge>OFF</SendBadge>}
    >
      <AirButtons />
      <div className={css.status}>
        {lastError && <Notice tone="error">{lastError}</Notice>}
        <div role="status">
          {status !== lastError && <strong>{status}</strong>}
          {encoderStatus !== status && <p className={css.hint}>{encoderStatus}</p>}
        </div>
      </div>
      {!encoderReady && !live && settings.encoder === 'corvellan' && <RepairNote />}
      <ProgramCard />
      <RecordingCard />
    </WindowPanel>
  );
}

/**
 * Both start buttons end in goLive, and passing true is what asks for a recording beside the
 * stream. Stop takes no disabled flag, so it can be pressed while the connection is still being
 * made.
 */
function AirButtons() {
  const control = useEngine(streamControl);
  const { live, starting, settings } = useSelected((state) => state.streaming);
  const recordsOnly = settings.recordingMode === 'record-only';
  // Record-only wins over live: with that mode set the button reads "Start Recording" even during
  // a broadcast. Otherwise live gives "Streaming" and not live gives "Go Live". While starting,
  // "Connecting..." replaces any of these.
  const words = recordsOnly ? 'Start Recording' : live ? 'Streaming' : 'Go Live';
  return (
    <Row style={{ gap: 'var(--gap-danger)' }}>
      <div className={css.air}>
        <Button
          tone="air"
          size="large"
          pressed={live && !recordsOnly}
          disabled={starting || (live && !recordsOnly)}
          onClick={() => control.goLive()}
        >
          {starting ? 'Connecting...' : words}
        </Button>
        {!recordsOnly && (
          <Button size="large" disabled={starting || live} onClick={() => control.goLive(true)}>
            Stream + Record
          </Button>
        )}
      </div>
      <Button size="large" title="Ends the stream and the recording" onClick={() => control.stopAll()}>
        Stop
      </Button>
    </Row>
  );
}

/**
 * The version tag in the query gives each version an address of its own, so a browser's cache
 * doesn't answer with the setup of an earlier one.
 */
function RepairNote() {
  return (
    <p className={css.hint}>
      <a download href={`${desktopDownloads.windows.url}?v=${downloadVersionTag}`}>
        Update Corvellan Desktop
      </a>
      <br />
      Run the downloaded setup once to repair startup and shortcuts. Open Corvellan using its Desktop or Start Menu
      shortcut. Connection status updates automatically; repair does not start a broadcast.
    </p>
  );
}

function ProgramCard() {
  const { cue, blackout, graphicsCleared } = useSelected(streamOutput);
  const source = useSelected(streamSourceLabel);
  // A cue of type 'song' gives "SONG ready", unless the graphics are cleared. A blackout outranks
  // both, since the line below then shows its warning in place of this text.
  const shown = graphicsCleared ? 'Graphics cleared' : `${cue.type.toUpperCase()} ready`;
  return (
    <section aria-label="Program" className={css.card}>
      <Row wrap>
        <Column grow gap={0} style={{ minWidth: 130 }}>
          <h3 className={css.title}>{cue.title}</h3>
          <p className={css.hint}>
            {source} · {blackout ? <span className={css.warning}>Blackout active</span> : shown}
          </p>
        </Column>
        <CopySetupButton>Copy Encoder Setup</CopySetupButton>
      </Row>
    </section>
  );
}

/**
 * Works beside the broadcast buttons: Record Only and Stop Recording call the local recorder and
 * leave the stream control alone.
 */
function RecordingCard() {
  const [recorder, shelf] = [useEngine(localRecorder), useEngine(recordingShelf)];
  const streaming = useSelected((state) => state.streaming);
  const { recording, recordingSince, recordingStatus, recordingFolder, recordings, settings } = streaming;
  // Any value other than '4k' is shown as 1080p, so a further resolution needs a case here.
  const size = settings.recordingResolution === '4k' ? '4K' : '1080p';
  // A running recording decides the title before saved ones do: with two files saved and a third
  // being made it reads "Recording", and "Recording Ready" once that one ends. Rows are keyed,
  // downloaded and deleted by file name, so names must be unique in the list. Deletion is handed
  // over as a callback together with the name and size, for the confirmation to use.
  return (
    <section aria-label="Local recording" className={css.card}>
      <Row>
        <h3 className={css.title}>
          {recording ? 'Recording' : recordings.length > 0 ? 'Recording Ready' : 'Local Recording'}
        </h3>
        {recording && (
          <Badge tone="live">
            <Elapsed since={recordingSince} />
          </Badge>
        )}
        <Badge>{`${settings.recordingFormat.toUpperCase()} / ${size}`}</Badge>
      </Row>
      <Row wrap>
        <Button tone="air" pressed={recording} onClick={() => recorder.startLocalRecording()}>
          Record Only
        </Button>
        <Button onClick={() => recorder.stopLocalRecording()}>Stop Recording</Button>
        <Button onClick={() => shelf.chooseRecordingFolder()}>Choose Folder</Button>
      </Row>
      <StatusLine>{recordingStatus}</StatusLine>
      <p className={recordingFolder ? css.good : css.hint}>
        {recordingFolder ? `Auto-save folder: ${recordingFolder}` : 'Choose a folder to auto-save recordings'}
      </p>
      {recordings.length === 0 && <p className={css.hint}>No recording saved yet</p>}
      {recordings.map(({ fileName, size, trouble }) => (
        <Row key={fileName}>
          <Column grow gap={0} style={{ minWidth: 0 }}>
            <p className={css.hint}>
              {fileName} ({size})
            </p>
            {trouble && <p className={css.warning}>{trouble}</p>}
          </Column>
          <Button onClick={() => shelf.download(fileName)}>Download</Button>
          <Button
            icon
            tone="quiet"
            aria-label={`Delete ${fileName}`}
            onClick={withDeleteConfirmation(() => shelf.delete(fileName), `The recording ${fileName} (${size})`)}
          >
            <Icon of={Trash2} />
          </Button>
        </Row>
      ))}
    </section>
  );
}
