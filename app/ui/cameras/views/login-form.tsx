import { Button, CheckBox, Column, Row, TextField } from '../../kit/index.ts';
import { CameraSettings } from './camera-settings.tsx';
import css from './cameras.module.css';
import { Form } from './form.tsx';
import { usePtzDesk } from './use-ptz-desk.ts';

export function LoginForm() {
  const { desk, list, camera, username, password, remember, running, busy } = usePtzDesk();
  return (
    <>
      <Form onSubmit={() => void desk.connect('typed')}>
        <Column gap={10} style={{ maxWidth: 380 }}>
          <h3 className={css.heading}>Connect camera</h3>
          <p className={css.note}>
            Use the camera’s ONVIF login if it has one. This is separate from your Corvellan account.
          </p>
          <TextField
            label="Camera username"
            autoComplete="off"
            maxLength={160}
            value={username}
            onChange={({ target }) => desk.state.change({ username: target.value })}
          />
          <TextField
            label="Camera password"
            type="password"
            autoComplete="off"
            maxLength={1024}
            value={password}
            onChange={({ target }) => desk.state.change({ password: target.value })}
          />
          <CheckBox
            label="Remember login securely on this computer"
            checked={remember && list.secureStorage}
            disabled={!list.secureStorage}
            onChange={({ target }) => desk.state.change({ remember: target.checked })}
          />
          {!list.secureStorage && (
            <p className={css.note}>Secure storage is unavailable. Camera login will be kept only for this session.</p>
          )}
          <Row>
            <Button type="submit" tone="primary" disabled={busy}>
              {running.includes('connect') ? 'Connecting…' : 'Connect'}
            </Button>
            {camera?.remembered && (
              <Button disabled={busy} onClick={() => void desk.connect('saved')}>
                Use saved login
              </Button>
            )}
          </Row>
        </Column>
      </Form>
      {/* A camera that is gone for good will never connect again, and has to be removed all the same. */}
      {camera && <CameraSettings key={camera.id} camera={camera} />}
    </>
  );
}
