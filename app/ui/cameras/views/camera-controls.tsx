/*
 * Shows one camera with its network picture, move pad, saved shots and settings. Loading a
 * picture, from the network or from a linked input, runs the same operation on the shell and then
 * closes the dialog. Other buttons here ask the desk, whose state also holds the name being typed
 * for a shot. With the demo on, a line of text takes the place of the picture and its load button,
 * while the pad and the shots stay.
 */
import { useEffect, useRef } from 'react';
import type { PtzCameraInfo } from '../../../shared/ptz.ts';
import { sendPtzCameraToPreview } from '../../compositor/operations/send.ts';
import { Button, Column, Row, TextField } from '../../kit/index.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { cameraStreamCache } from '../../video/engine/camera-streams.ts';
import { ptzDeviceId, ptzVideoDevice, type VideoDevice } from '../../video/model/video-device.ts';
import { CameraSettings } from './camera-settings.tsx';
import css from './cameras.module.css';
import { Form } from './form.tsx';
import { LinkedInput } from './linked-input.tsx';
import { MovePad } from './move-pad.tsx';
import { usePtzDesk } from './use-ptz-desk.ts';

type CameraProps = { readonly camera: PtzCameraInfo };

export function CameraControls({ camera, onClose }: CameraProps & { readonly onClose: () => void }) {
  const shell = useShell();
  const { demo } = usePtzDesk();
  // Serves both the network picture and the linked input, so either way of loading ends with the
  // dialog closed.
  const load = (device: VideoDevice) => {
    shell.run(sendPtzCameraToPreview, device);
    onClose();
  };
  return (
    <>
      <h3 className={css.name}>{camera.name}</h3>
      <div className={css.framing}>
        <Column>
          <h4 className={css.label}>Network picture</h4>
          {demo ? (
            <p className={css.picture}>Network video will appear here when you connect a real camera.</p>
          ) : (
            <>
              <PtzPreview id={camera.id} />
              <Button tone="primary" onClick={() => load(ptzVideoDevice(camera))}>
                Load network video in Live preview
              </Button>
            </>
          )}
        </Column>
        <MovePad camera={camera} />
      </div>
      {!demo && (
        <p className={css.note}>
          Video connects over the network automatically. No USB or HDMI capture device is needed. Network video: up to
          720p at 15 fps. Camera audio stays in your Audio workspace. Loading Preview does not change the live Program;
          use Take when ready.
        </p>
      )}
      {camera.capabilities.presets && <SavedShots camera={camera} />}
      <Column>
        <LinkedInput camera={camera} onLoad={load} />
        <CameraSettings camera={camera} />
      </Column>
    </>
  );
}

/**
 * Follows the camera's stream for as long as the picture is shown. What the cache returns is
 * handed to React as the effect's cleanup, so following ends when the picture goes or the id
 * changes, and a new camera is then followed afresh.
 */
function PtzPreview({ id }: { readonly id: string }) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    return cameraStreamCache.follow(ptzDeviceId(id), (stream) => {
      // A stream may be reported when the element is already gone. Without a stream the picture is
      // set to null, which takes the last one off.
      if (video.current) video.current.srcObject = stream ?? null;
    });
  }, [id]);
  return (
    <video ref={video} className={css.picture} aria-label="PTZ network video preview" autoPlay muted playsInline />
  );
}

/**
 * Recalls a shot by its token, so two shots of the same name stay apart. The typed name lives in
 * the desk's state, not here: saving reads it there and empties it on success, and a draft
 * outlasts this view. Refusals need no handling here, as the desk turns them into its status.
 */
function SavedShots({ camera: { id, presets } }: CameraProps) {
  const { desk, shotName, busy } = usePtzDesk();
  return (
    <Column>
      <h4 className={css.label}>Saved shots</h4>
      <Row wrap>
        {presets.map(({ token, name }) => (
          <Button
            key={token}
            size="large"
            disabled={busy}
            onClick={() => void desk.runPtzAction({ op: 'preset-go', id, token })}
          >
            {name}
          </Button>
        ))}
      </Row>
      <Form onSubmit={() => void desk.saveShot()}>
        <Row style={{ alignItems: 'flex-end' }}>
          <TextField
            grow
            label="Name this shot"
            placeholder="Wide shot, pulpit, choir…"
            maxLength={60}
            value={shotName}
            onChange={({ target }) => desk.state.change({ shotName: target.value })}
          />
          <Button type="submit" disabled={busy || !shotName.trim()}>
            Save current position
          </Button>
        </Row>
      </Form>
    </Column>
  );
}
