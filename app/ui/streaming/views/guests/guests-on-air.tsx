/*
 * Shows, while the guest room is open, how many guests are live, with a button that calls the
 * guest engine to go back to the camera.
 */
import { Button, Row } from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { guestHost } from '../../engine/guests/guest-host.ts';
import css from '../streaming.module.css';

/** The way back, beside the stream's other sources. */
export function GuestsOnAir() {
  const host = useEngine(guestHost);
  const isOpen = useSelected(({ streaming }) => streaming.guestRoomOpen);
  // Only live guests count. With none, the button is disabled and the hint says the camera is on
  // air.
  const count = useSelected(({ streaming }) => streaming.guests.filter(({ live }) => live).length);
  if (!isOpen) return null;
  return (
    <Row>
      <Button disabled={count === 0} onClick={() => host.returnToCamera()}>
        Return to camera
      </Button>
      <p className={css.hint}>
        {count === 0
          ? 'Camera/program on air · guests backstage'
          : `${count} ${count === 1 ? 'guest' : 'guests'} on air`}
      </p>
    </Row>
  );
}
