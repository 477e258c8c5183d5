/*
 * Lets the user take a connected guest's video as the program background. The guests come from a
 * store outside React, the present choice from the shell's program state, and a press on a tile
 * runs the operation that changes that choice.
 */
import { useSyncExternalStore } from 'react';
import { Button, Column, Grid, Row, Tile } from '../../../kit/index.ts';
import { guestShare } from '../../../program/media/guest-share/guest-share.ts';
import { chooseGuestBackground } from '../../../program/operations/background.ts';
import { openWorkspace } from '../../../shell/operations/workspace.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { parseGuestDeviceId } from '../../model/guests.ts';
import css from '../streaming.module.css';

export default function GuestBackgroundPicker() {
  const shell = useShell();
  // Both functions are handed over without their object, so they must work without `this`. The
  // snapshot has to stay the same value until the guests change, or React would render again and
  // again.
  const guests = useSyncExternalStore(guestShare.subscribeLocalGuests, guestShare.localGuestsSnapshot);
  // Any mode other than "guest" gives undefined, which matches no guest, so no tile is marked as
  // chosen.
  const selected = useSelected(({ program: { liveBackgroundSelection: selection } }) =>
    selection.mode === 'guest' ? parseGuestDeviceId(selection.deviceId) : undefined,
  );
  return (
    <Column gap={8} role="group" aria-label="Guest backgrounds">
      <p className={css.hint}>Uses the connected guest video. Audio stays under the Audio tab’s controls.</p>
      {guests.length === 0 ? (
        <p>No connected guest cameras. Connect a guest in Streaming to use their video here.</p>
      ) : (
        <Grid least={140}>
          {guests.map(({ id, name }) => (
            <Tile
              key={id}
              title={name}
              detail="Use as background"
              chosen={id === selected}
              onClick={() => shell.run(chooseGuestBackground, id, name)}
            />
          ))}
        </Grid>
      )}
      <Row>
        <Button onClick={useRun(openWorkspace, 'streaming', 'Streaming')}>Open guest connections</Button>
      </Row>
    </Column>
  );
}
