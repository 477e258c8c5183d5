import { type Context, Hono } from 'hono';
import { findHelper } from '../../app/runtime/helper-greeting.ts';
import type { Proof } from '../../app/runtime/secret.ts';
import { type PageHelper, pageHelpers } from '../../app/shared/helper-door.ts';
import { connection, HttpRefusal, isOperator } from './requests.ts';
import type { Sessions } from './sessions.ts';

export type HelperSearch = {
  readonly sessions: Sessions;
  readonly prove: Proof;
  /** Where each helper listens unless another program does. */
  readonly ports: Readonly<Record<PageHelper, number>>;
};

/**
 * Lets a signed-in console of the operator reach encoder and lights. What comes by the host is the operator's: a new password
 * ends every session, and must not end the broadcast.
 */
export function pageHelperRoutes({ sessions, prove, ports }: HelperSearch): Hono {
  function allow(c: Context): void {
    if (!connection(c).isHost && !sessions.anyAccount(c)) throw new HttpRefusal(401, 'Sign in first.');
    if (!isOperator(c))
      throw new HttpRefusal(403, 'Only the operator of this computer reaches its encoder and lights.');
  }

  const routes = new Hono();
  for (const name of pageHelpers) {
    routes.get(`/helpers/${name}`, async (c) => {
      allow(c);
      return c.json({ door: await findHelper(name, ports[name], prove) });
    });
  }
  return routes;
}
