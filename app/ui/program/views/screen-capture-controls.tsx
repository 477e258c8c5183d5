/*
 * Lets the operator choose, change and stop the shared screen behind one capture, and shows it in
 * a small muted video. The captures live in `screenCaptures`, outside React; this form reads its
 * own by `id` and sends commands back, so the stream doesn't belong to the component.
 */
import { useState } from 'react';
import { Button, Choice, Column, Row, StatusLine } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { type CaptureSurface, noCapture, screenCaptures } from '../../video/engine/screen-captures.ts';
import css from './layer-controls.module.css';

/** `id`: the capture's. */
export function ScreenCaptureControls({ id }: { readonly id: string }) {
  // An `id` without an entry falls back to `noCapture`, so the form can be drawn before anything
  // is shared.
  const { stream, status, lost } = useSignal(screenCaptures.captures).get(id) ?? noCapture;
  // Read only when a capture is started: choosing 60 leaves a running stream as it is.
  const [frameRate, setFrameRate] = useState(30);
  // Returns the click handler. `start()` names no kind of surface, `start('window')` does.
  const start = (surface?: CaptureSurface) => () => void screenCaptures.startScreenCapture(id, surface, frameRate);
  return (
    <fieldset className={css.group}>
      <legend>Screen capture source</legend>
      <Column gap={8}>
        <Row wrap>
          <Button tone="primary" onClick={start()}>
            {stream ? 'Change screen/window' : 'Choose screen/window'}
          </Button>
          <Button disabled={!stream && !lost} onClick={() => screenCaptures.stopScreenCapture(id)}>
            Stop sharing
          </Button>
          <Button onClick={start('monitor')}>Capture entire screen</Button>
          <Button onClick={start('window')}>Capture a window</Button>
        </Row>
        <StatusLine>{status}</StatusLine>
        <Choice
          label="Capture frame rate"
          of={[
            [15, '15 fps / presentations'],
            [30, '30 fps / balanced'],
            [60, '60 fps / motion'],
          ]}
          value={frameRate}
          onValue={setFrameRate}
        />
        <p className={css.note}>
          Frame rate applies when choosing a source. Your browser confirms the exact screen, window or tab. Reopened
          projects require a new sharing permission.
        </p>
        {stream && (
          <video
            ref={(video) => {
              // This function is new on each render, so React calls it again each time. Assigning
              // `srcObject` makes the video load anew, even with the same stream, hence the
              // comparison.
              if (video && video.srcObject !== stream) video.srcObject = stream;
            }}
            aria-label="Shared source preview"
            style={{ width: '100%', maxHeight: 180 }}
            autoPlay
            muted
          />
        )}
      </Column>
    </fieldset>
  );
}
