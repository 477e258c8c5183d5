/*
 * Draws the panel where the operator picks what the stream shows and sees what is being sent.
 * Every choice goes through the shell as an operation, and the controls then show what the shared
 * state holds. The source list covers two stored facts, the video source setting and the cue of
 * the stream's output channel, and presents them as one value. The preview dock, camera controls,
 * guests and audio are views of their own, placed here.
 */
import { useState } from 'react';
import { Badge, Button, CheckBox, Choice, Row } from '../../kit/index.ts';
import { DIRECT_CAMERA, FOLLOW_MAIN, INDEPENDENT } from '../../outputs/model/channels.ts';
import { setStreamingProgramSource } from '../../outputs/operations/channels.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { encoderClient } from '../engine/encoder/encoder-client.ts';
import { downloadEncoderReport } from '../engine/encoder/encoder-report.ts';
import { isReadyToSend } from '../model/go-live.ts';
import { streamOutput, streamOutputChannel } from '../model/stream-picture.ts';
import { updateStreamingSettings } from '../operations/change-streaming.ts';
import { sendPreviewToStream } from '../operations/send-preview.ts';
import { GuestsOnAir } from './guests/guests-on-air.tsx';
import { SendBadge } from './signs.tsx';
import { StreamingAudio } from './sound/streaming-audio.tsx';
import css from './streaming.module.css';
import { StreamingCamera } from './streaming-camera.tsx';
import StreamingDock from './streaming-dock.tsx';

export function StreamingProgramPanel() {
  const shell = useShell();
  // The same flag that the dock's pin changes: once pinned, the dock is no longer drawn in this
  // panel.
  const pinned = useSelected(({ workspace }) => workspace.monitorDockPinned);
  const ready = useSelected(({ streaming }) => isReadyToSend(streaming));
  const { videoSource, receiveLibraryFeed } = useSelected(({ streaming }) => streaming.settings);
  // useRun is a hook called while the button is drawn, so that button can't be moved under a
  // condition. The camera controls can, being a component: they are mounted only while the video
  // source is 'camera', and their device following ends when another source is chosen.
  return (
    <WindowPanel
      id="streaming-preview"
      label="Program Preview"
      overline="Live stream output"
      title="Streaming Program"
      tools={
        <span className={css.spare}>
          <SendBadge>{ready ? 'ENCODER READY' : 'STANDBY'}</SendBadge>
        </span>
      }
    >
      {!pinned && <StreamingDock />}
      <section aria-label="Streaming Program routing" className={css.card}>
        <SourceSelect />
        <Row wrap>
          <Button onClick={useRun(sendPreviewToStream)}>Send Preview to Streaming Program</Button>
          <Slot name="camera-tools" />
        </Row>
        {videoSource === 'camera' && <StreamingCamera />}
        <GuestsOnAir />
        <Row wrap style={{ justifyContent: 'space-between' }}>
          <CheckBox
            label="Receive library feed"
            title="Scripture and song text taken live appears over video and guests, without a background."
            checked={receiveLibraryFeed}
            onChange={({ target }) => shell.run(updateStreamingSettings, { receiveLibraryFeed: target.checked })}
          />
          <Facts />
        </Row>
      </section>
      <StreamingAudio />
      <p className={css.hint}>
        Destinations and recordings receive Streaming Program, including guests. Main Program changes only reach the
        stream when Follow Main Program is selected.
      </p>
      <Row>
        <ReportButton />
      </Row>
    </WindowPanel>
  );
}

function SourceSelect() {
  const shell = useShell();
  const playlists = useSelected(({ queue }) => queue.playlists);
  // The camera setting wins over the channel: with a cue on the channel and 'camera' as video
  // source, the list shows the direct camera. Without the camera, the channel's cue id is shown,
  // and a channel with no id counts as independent. The fixed entries share one value space with
  // cue ids, so a cue id must never equal one of those constants.
  const source = useSelected((state) =>
    state.streaming.settings.videoSource === 'camera'
      ? DIRECT_CAMERA
      : (streamOutputChannel(state).contentCueId ?? INDEPENDENT),
  );
  return (
    <Choice
      label="Streaming Program source"
      of={[
        [DIRECT_CAMERA, 'Direct camera / capture device'],
        [INDEPENDENT, 'Independent Streaming Program'],
        [FOLLOW_MAIN, 'Follow Main Program'],
        ...playlists.map(({ name, cues }) => ({ group: name, of: cues.map(({ id, title }) => [id, title] as const) })),
      ]}
      value={source}
      missing="Deleted cue"
      onValue={(chosen) => shell.run(setStreamingProgramSource, chosen)}
    />
  );
}

function Facts() {
  // Blackout and clean feed are separate facts, so both of their badges can stand out at once.
  // Bitrate and frame rate are the settings, not measurements of what is being sent.
  const { blackout, streamClean } = useSelected(streamOutput);
  const { videoBitrate, fps } = useSelected(({ streaming }) => streaming.settings);
  return (
    <Row wrap>
      {blackout ? <Badge tone="warn">Blackout</Badge> : <Badge>Video active</Badge>}
      {streamClean ? <Badge tone="ready">Clean feed</Badge> : <Badge>Graphics on</Badge>}
      <Badge>{videoBitrate} kbps</Badge>
      <Badge>{fps} fps</Badge>
    </Row>
  );
}

function ReportButton() {
  const [shell, encoder, services] = [useShell(), useEngine(encoderClient), useServices()];
  const [busy, setBusy] = useState(false);
  // The button is busy from the press until the report is done, which shows that a slow report is
  // still under way. The report needs the shell, the encoder client and the services, so all three
  // are gathered during drawing, where hooks are allowed.
  const download = async () => {
    setBusy(true);
    await downloadEncoderReport(shell, encoder, services);
    setBusy(false);
  };
  return (
    <Button tone="quiet" title="Save a support report without stream keys" busy={busy} onClick={download}>
      Download Encoder Report
    </Button>
  );
}
