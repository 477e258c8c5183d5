/*
 * Renames, disconnects or removes one camera. Name and question are held locally until the
 * operator confirms; then the desk sends the request. Removing asks first, while disconnecting
 * runs at once and is offered only for a connected camera.
 */
import { useEffect, useState } from 'react';
import type { PtzCameraInfo } from '../../../shared/ptz.ts';
import { Button, Dialog, Disclosure, Row, TextField } from '../../kit/index.ts';
import { Form } from './form.tsx';
import { usePtzDesk } from './use-ptz-desk.ts';

export function CameraSettings({ camera }: { readonly camera: PtzCameraInfo }) {
  const { desk, busy } = usePtzDesk();
  const { id } = camera;
  // A draft: typing changes nothing on the camera until the name is saved.
  const [name, setName] = useState(camera.name);
  // Takes over a name that changed elsewhere. A refreshed list with the same name does not run
  // this, so it leaves a half-typed one alone.
  useEffect(() => setName(camera.name), [camera.name]);
  const [isAsking, setAsking] = useState(false);
  const remove = () => {
    // The question closes at once, without waiting for the answer; a refusal shows in the desk's
    // status.
    setAsking(false);
    void desk.remove(id);
  };
  return (
    <Disclosure title="Camera settings">
      <Form onSubmit={() => void desk.runPtzAction({ op: 'rename', id, name })}>
        <Row style={{ alignItems: 'flex-end' }}>
          <TextField
            grow
            label="Camera name"
            maxLength={120}
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
          <Button type="submit" disabled={busy || !name.trim()}>
            Save name
          </Button>
          <Row style={{ marginLeft: 'var(--gap-danger)' }}>
            <Button
              disabled={busy || !camera.connected}
              onClick={() => void desk.runPtzAction({ op: 'disconnect', id })}
            >
              Disconnect
            </Button>
            <Button disabled={busy} onClick={() => setAsking(true)}>
              Remove camera
            </Button>
          </Row>
        </Row>
      </Form>
      <Dialog
        open={isAsking}
        onClose={() => setAsking(false)}
        title={camera.name}
        actions={
          <>
            <Button onClick={() => setAsking(false)}>No</Button>
            <Button tone="warn" onClick={remove}>
              Yes
            </Button>
          </>
        }
      >
        Remove this camera and its saved login from this computer? Camera presets will be kept.
      </Dialog>
    </Disclosure>
  );
}
