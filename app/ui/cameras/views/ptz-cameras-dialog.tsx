import { useEffect } from 'react';
import { Button, Column, Dialog, EmptyState, Notice, Row, StatusLine } from '../../kit/index.ts';
import { ptzBridge } from '../../video/engine/ptz-devices.ts';
import { CameraControls } from './camera-controls.tsx';
import { CameraList } from './camera-list.tsx';
import css from './cameras.module.css';
import { LoginForm } from './login-form.tsx';
import { usePtzDesk } from './use-ptz-desk.ts';

type DialogProps = { readonly open: boolean; readonly onClose: () => void };

export default function PtzCamerasDialog({ open, onClose }: DialogProps) {
  return (
    <Dialog open={open} onClose={onClose} title="PTZ cameras" closeLabel="Close" width={920} modeless>
      {open && <Content onClose={onClose} />}
    </Dialog>
  );
}

function Content({ onClose }: Pick<DialogProps, 'onClose'>) {
  const { desk, list, demo, busy } = usePtzDesk();
  useEffect(() => desk.attend(), [desk]);
  return (
    <Column grow gap={8}>
      <Row gap={12}>
        <p className={css.lead}>Find a camera, connect once, then frame your shot.</p>
        {demo && <span className={css.demo}>Demo controls — no real camera connected</span>}
        <Button disabled={busy && !demo} onClick={() => (demo ? desk.exitDemoCamera() : desk.startDemoCamera())}>
          {demo ? 'Exit demo' : 'Try a demo camera'}
        </Button>
      </Row>
      {ptzBridge() || demo ? (
        <>
          {list.error && <Notice tone="error">{list.error}</Notice>}
          <div className={css.halves}>
            <CameraList />
            <Selection onClose={onClose} />
          </div>
          <div className={css.status}>
            <StatusLine of={desk.status} />
            <StatusLine of={desk.refreshing} />
          </div>
        </>
      ) : (
        <Notice>PTZ discovery and control are available in the installed desktop app.</Notice>
      )}
    </Column>
  );
}

function Selection({ onClose }: Pick<DialogProps, 'onClose'>) {
  const { desk, camera, isAdding, busy } = usePtzDesk();
  const retry = camera && (
    <Button disabled={busy} onClick={() => void desk.runPtzAction({ op: 'stop', id: camera.id })}>
      Retry Stop
    </Button>
  );
  return (
    <section aria-label="Camera controls" className={css.half}>
      {camera?.warning && (
        <Notice tone="error" action={retry}>
          {camera.warning}
        </Notice>
      )}
      {isAdding || camera?.connected === false ? (
        <LoginForm />
      ) : camera ? (
        <CameraControls key={camera.id} camera={camera} onClose={onClose} />
      ) : (
        <EmptyState
          title="Easy setup, ready for your cameras"
          action={
            <p className={css.note}>
              Supports cameras that advertise ONVIF PTZ control. Available controls depend on the camera.
            </p>
          }
        >
          Find nearby cameras, choose Add camera, and connect. No network address is needed when discovery is available.
        </EmptyState>
      )}
    </section>
  );
}
