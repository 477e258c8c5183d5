/*
 * Lists the added cameras and those found nearby, and offers the ways to find more. A click on an
 * added camera chooses it, which may connect it at once; a found one is first opened for adding.
 * Both ways of searching go through the desk, and so does the selection, so this view keeps no
 * state of its own. With the demo on, the search and the typed address are hidden.
 */
import { UNNAMED_CAMERA } from '../../../shared/ptz.ts';
import { Button, Column, Disclosure, List, ListRow, Row, TextField } from '../../kit/index.ts';
import css from './cameras.module.css';
import { Form } from './form.tsx';
import { usePtzDesk } from './use-ptz-desk.ts';

/**
 * Rows of added cameras can be clicked while an action runs, unlike the buttons. An empty model is
 * dropped from a row's detail, which then reads "Connected" without a dot after it. A found camera
 * without a name is called by its place in the list, so the second is "Camera 2"; that number can
 * change with the next search.
 */
export function CameraList() {
  const { desk, list, demo, selectedId, running, busy } = usePtzDesk();
  return (
    <section aria-label="Camera list" className={css.half}>
      {!demo && (
        <Column>
          <Button tone="primary" disabled={busy} onClick={() => void desk.search()}>
            {running.includes('scan') ? 'Finding cameras…' : 'Find cameras'}
          </Button>
          <p className={css.note}>
            Connect cameras and this computer to the same Wi-Fi or Ethernet network. Search does not move cameras.
          </p>
        </Column>
      )}
      <Column>
        <h3 className={css.heading}>Your cameras</h3>
        {list.cameras.length === 0 && (
          <p className={css.note}>No cameras added yet. Choose Find cameras to get started.</p>
        )}
        <List>
          {list.cameras.map((camera) => (
            <ListRow
              key={camera.id}
              title={camera.name}
              detail={[camera.connected ? 'Connected' : 'Not connected', camera.model].filter(Boolean).join(' · ')}
              selected={camera.id === selectedId}
              onClick={() => desk.choose(camera)}
            />
          ))}
        </List>
      </Column>
      {list.discovered.length > 0 && (
        <Column>
          <h3 className={css.heading}>Found nearby</h3>
          {list.discovered.map(({ id, name }, index) => (
            <Row key={id}>
              <span className={css.found} aria-current={id === selectedId || undefined}>
                {name === UNNAMED_CAMERA ? `Camera ${index + 1}` : name}
              </span>
              <Button disabled={busy} onClick={() => desk.add(id)}>
                Add camera
              </Button>
            </Row>
          ))}
        </Column>
      )}
      {!demo && <TypedAddress />}
    </section>
  );
}

/**
 * For a camera that the search does not find. The address is kept in the desk, where the search by
 * address reads it, and it is not cleared afterwards, so it can be corrected and tried again.
 */
function TypedAddress() {
  const { desk, address, busy } = usePtzDesk();
  return (
    <Disclosure title="Camera not found?">
      <Form onSubmit={() => void desk.findAtAddress()}>
        <Column gap={8}>
          <p className={css.note}>
            ONVIF discovery must be enabled on the camera. Guest Wi-Fi, separate camera networks, or a firewall can
            prevent automatic discovery. On Mac, allow Corvellan in Local Network settings.
          </p>
          <TextField
            label="Camera address (optional)"
            placeholder="Camera address or ONVIF URL"
            maxLength={1024}
            value={address}
            onChange={({ target }) => desk.state.change({ address: target.value })}
          />
          <Button type="submit" disabled={busy || !address.trim()}>
            Find this camera
          </Button>
        </Column>
      </Form>
    </Disclosure>
  );
}
