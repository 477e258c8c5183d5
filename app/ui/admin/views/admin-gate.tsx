import { type ReactNode, useEffect, useState } from 'react';
import { refuseUnless } from '../../../shared/refusal.ts';
import { BuildBadge } from '../../entrance/views/build-badge.tsx';
import { Entrance } from '../../entrance/views/entrance.tsx';
import { Button, Column, Row, StatusLine, TextField } from '../../kit/index.ts';
import { askService, type ServiceReply, said } from '../../shell/engine/ask-service.ts';
import { type Account, localAdminAccount } from '../../shell/model/account.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import css from './admin-gate.module.css';

const SESSION = '/api/admin-auth';
const SIGNED_IN = 'Administrator signed in';
const UNAVAILABLE = 'Administrator login unavailable';

type AdminGateProps = { readonly children: (administrator: Account) => ReactNode };

/** Shows its children once the service has confirmed an administrator. */
export function AdminGate({ children }: AdminGateProps) {
  const { fetch } = useServices();
  const [administrator, setAdministrator] = useState<Account>();
  const status = useStatus('Checking administrator session');
  const { isBusy } = useSignal(status);
  const [loading, setLoading] = useState(true);
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');

  useEffect(() => {
    let closed = false;
    void askService(fetch, SESSION).then((reply) => {
      if (closed) return;
      const confirmed = confirmedAdministrator(reply);
      setAdministrator(confirmed);
      if (reply.body) status.say(confirmed ? SIGNED_IN : 'Administrator login required');
      else status.fail(UNAVAILABLE);
      setLoading(false);
    });
    return () => {
      closed = true;
    };
  }, [fetch, status]);

  const signIn = () =>
    status.attempt(async (say) => {
      say('Signing in');
      const reply = await askService(fetch, SESSION, { email, password });
      const confirmed = confirmedAdministrator(reply);
      const refusal = reply.body ? said(reply.body.error, 'Invalid administrator login') : UNAVAILABLE;
      refuseUnless(confirmed !== undefined, refusal);
      setPassword('');
      setAdministrator(confirmed);
      return SIGNED_IN;
    }, UNAVAILABLE);

  if (administrator) return children(administrator);
  return (
    <Entrance>
      <Row gap={8} wrap>
        <strong className={css.name}>Corvellan Halvane</strong>
        <BuildBadge />
      </Row>
      <h1 className={css.heading}>{loading ? 'Loading admin workspace' : 'Administrator login'}</h1>
      <div className={css.status}>
        <StatusLine of={status} />
      </div>
      {!loading && (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            void signIn();
          }}
        >
          <Column gap={12}>
            <TextField
              size="large"
              type="email"
              aria-label="Administrator email"
              placeholder="Administrator email"
              autoComplete="username"
              inputMode="email"
              value={email}
              onChange={(event) => setEmail(event.target.value)}
            />
            <TextField
              size="large"
              type="password"
              aria-label="Password"
              placeholder="Password"
              autoComplete="current-password"
              value={password}
              onChange={(event) => setPassword(event.target.value)}
            />
            <Button type="submit" tone="primary" size="large" disabled={isBusy}>
              {isBusy ? 'Signing in' : 'Sign In'}
            </Button>
          </Column>
        </form>
      )}
      {!loading && <a href="/">Return to Corvellan</a>}
    </Entrance>
  );
}

/** Nobody unless the reply names a signed-in administrator. */
function confirmedAdministrator({ ok, body }: ServiceReply): Account | undefined {
  const email = ok && body?.authenticated === true && said(body.email, '');
  return email ? localAdminAccount(email, new Date().toISOString()) : undefined;
}
