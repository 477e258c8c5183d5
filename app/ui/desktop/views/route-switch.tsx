/*
 * Chooses the administrator's or the account's way into the workspace by the address, and puts the
 * matching gate around it. Both ways hand the shell a sign-out that asks first. For as long as
 * this component is mounted, it also keeps the questions before leaving and closing in place.
 */
import { useEffect } from 'react';
import { AdminGate } from '../../admin/views/admin-gate.tsx';
import { areas } from '../../areas.ts';
import { AccountGate } from '../../entrance/views/account-gate.tsx';
import { OneConsole } from '../../entrance/views/one-console.tsx';
import { initialState } from '../../initial-state.ts';
import { requestService } from '../../shell/engine/ask-service.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { WorkspaceShell } from '../../shell/views/workspace-shell.tsx';
import type { State } from '../../state.ts';
import { chosenRoute } from '../model/route.ts';
import { askBeforeClosing, askBeforeLeaving, maySignOut } from './may-end-console.ts';

/**
 * Turns a sign-out into one that gets the shell's state and runs only after a yes. After a no it
 * simply resolves, and nothing has changed.
 */
const asked = (signOut: () => Promise<void>) => async (state: State) => {
  if (await maySignOut(state)) await signOut();
};

/** The workspace, for whoever the address and the service let in. */
export function RouteSwitch() {
  // Read while rendering, without listening for changes. A new address counts from the next load,
  // which is why signing out below ends in a reload.
  const route = chosenRoute(window.location);
  const services = useServices();
  // Each effect returns the function that stops the asking, so that changed services don't leave
  // the old listeners behind.
  useEffect(() => askBeforeLeaving(services), [services]);
  useEffect(() => askBeforeClosing(services), [services]);
  const production = { areas, services, initial: initialState };

  if (route === 'admin') {
    const signOut = async () => {
      // A service that doesn't answer must not hold anybody here.
      const question = { method: 'DELETE', signal: AbortSignal.timeout(5000) } as const;
      // Without a reply, or with an error status, the address stays, and the reload leads back to
      // the administrator's way in.
      const reply = await requestService(services.fetch, '/api/admin-auth', question);
      // Whoever comes next looks for everybody's console. An administrator who isn't signed out must see so.
      if (reply?.ok) window.history.replaceState(null, '', '/');
      // replaceState changes the address without loading anything, so the reload is needed after a
      // success too.
      window.location.reload();
    };
    return (
      <AdminGate>
        {(account) => (
          <OneConsole>
            {(isShown) => (
              <WorkspaceShell {...production} isShown={isShown} account={account} onSignOut={asked(signOut)} />
            )}
          </OneConsole>
        )}
      </AdminGate>
    );
  }
  // The account's id as key starts a new shell when another account signs in, so that nothing kept
  // in the last one's components carries over.
  return (
    <AccountGate>
      {(account, { signOut, notice }) => (
        <OneConsole>
          {(isShown) => (
            <WorkspaceShell
              {...production}
              key={account.id}
              isShown={isShown}
              account={account}
              onSignOut={asked(signOut)}
              notice={notice}
            />
          )}
        </OneConsole>
      )}
    </AccountGate>
  );
}
