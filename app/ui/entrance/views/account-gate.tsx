/*
 * Chooses what the window shows, from the state of one AccountSession that it opens, starts and
 * listens to. The checks run in a fixed order: a signed-in account gets the workspace, a
 * remembered e-mail that is still being checked gets a spinner, a plain browser gets the landing
 * page, and what remains gets the form.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import { Notice, Spinner } from '../../kit/index.ts';
import { lazyView } from '../../kit/lazy-view.ts';
import { Loading } from '../../kit/loading.tsx';
import type { Account } from '../../shell/model/account.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { type AccountSession, SESSION_GONE } from '../engine/account-session.ts';
import { openAccountSession } from '../engine/browser-account.ts';
import { signedInAccount } from '../model/account-gate.ts';
import { Entrance } from './entrance.tsx';
import { GatePanel } from './gate-panel.tsx';
import { useInstallOffer } from './use-install-offer.ts';

const LandingPage = lazyView(() => import('./landing/landing-page.tsx'));

type AccountActions = Pick<AccountSession, 'update' | 'signOut'> & {
  /** What the workspace has to show of the account. */
  readonly notice: ReactNode;
};

type AccountGateProps = { readonly children: (account: Account, actions: AccountActions) => ReactNode };

/** Stands in front of the workspace until somebody has signed in. */
export function AccountGate({ children }: AccountGateProps) {
  const services = useServices();
  // The initializer keeps one session across renders. Opened directly in the body, each render
  // would make another, and the effect below would stop and start again with it.
  const [session] = useState(() => openAccountSession(services));
  const gate = useSyncExternalStore(session.subscribe, () => session.state);
  const takeOffer = useInstallOffer();

  useEffect(() => {
    const stop = session.start();
    // A setup link that is opened in this window changes only the end of the address.
    const openSetupLink = () => void session.openSetupLink();
    // The session's own function is handed over without a wrapper, because removeEventListener
    // needs the very same reference to take it off again.
    window.addEventListener('focus', session.checkSession);
    window.addEventListener('hashchange', openSetupLink);
    return () => {
      stop();
      window.removeEventListener('focus', session.checkSession);
      window.removeEventListener('hashchange', openSetupLink);
    };
  }, [session]);

  const account = signedInAccount(gate);
  if (account) {
    // An ended session doesn't close the workspace: signedInAccount looks at confirmed and busy,
    // not at ended, so the children stay and only gain this notice.
    const notice = gate.ended && <Notice tone="warn">{SESSION_GONE} What runs now goes on.</Notice>;
    return children(account, { update: session.update, signOut: session.signOut, notice });
  }
  // Who was signed in here most likely still is: no form flashes by.
  if (gate.busy && gate.sessionEmail) {
    return (
      <Entrance>
        <Spinner>Checking account...</Spinner>
      </Entrance>
    );
  }

  const inBrowser = services.bridge === undefined;
  const canGoBack = inBrowser && !gate.setupToken && !gate.confirmed;
  // A setup link passes this by: its token makes canGoBack false, so the form appears although
  // formOpen is still false.
  if (canGoBack && !gate.formOpen) {
    return (
      <Loading>
        <LandingPage onAuth={session.openForm} />
      </Loading>
    );
  }
  return <GatePanel session={session} gate={gate} inBrowser={inBrowser} canGoBack={canGoBack} takeOffer={takeOffer} />;
}
