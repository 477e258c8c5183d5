/*
 * One phone in the operator's list, waiting or approved, with the boxes for what it may control.
 * Ticking a box changes only this row's draft; the host learns of it when the approve button is
 * pressed, which serves for the first approval and for later changes alike.
 */
import { useState } from 'react';
import type { RemoteScope } from '../../../shared/remote-command.ts';
import type { RemoteDevice } from '../../../shared/remote-relay.ts';
import { Button, Row } from '../../kit/index.ts';
import { bringIntoSight } from '../../kit/use-in-sight.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { remoteHost } from '../engine/remote-host.ts';
import { scopesOf } from '../model/pairing.ts';
import { ScopeBoxes } from './scope-boxes.tsx';
import css from './setup.module.css';

export function RemoteDeviceRow({ device, busy }: { readonly device: RemoteDevice; readonly busy: boolean }) {
  const host = useEngine(remoteHost);
  const { name, approved } = device;
  // Read once, when the row mounts: later changes to the device do not overwrite the operator's
  // draft. A phone not yet approved starts with queues ticked. If every box is cleared, the
  // approve button is disabled, so taking away all control goes through revoke.
  const [scopes, setScopes] = useState<readonly RemoteScope[]>(approved ? scopesOf(device) : ['queues']);
  return (
    <li ref={approved ? undefined : bringIntoSight} aria-label={name} className={css.device} data-approved={approved}>
      <Row>
        <strong className={css.name}>{name}</strong>
        <span className={css.standing}>{approved ? 'Approved' : 'Awaiting approval'}</span>
        <Button
          tone={approved ? 'plain' : 'primary'}
          disabled={busy || scopes.length === 0}
          onClick={() => host.approve(device, scopes)}
        >
          {approved ? 'Update permissions' : 'Approve phone'}
        </Button>
        <Button disabled={busy} onClick={() => host.revoke(device)}>
          {approved ? 'Disconnect' : 'Reject'}
        </Button>
      </Row>
      <ScopeBoxes queuesLabel="Live + Library + backgrounds" scopes={scopes} onScopes={setScopes} />
    </li>
  );
}
