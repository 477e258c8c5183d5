import type { HttpBindings } from '@hono/node-server';
import { type Context, Hono } from 'hono';
import { isOfOwnUser } from '../../app/origin/own-user.ts';
import { findHelper } from '../../app/runtime/helper-greeting.ts';
import type { Proof } from '../../app/runtime/secret.ts';
import { type PageHelper, pageHelpers } from '../../app/shared/helper-door.ts';
import { connection, HttpRefusal } from './requests.ts';
import type { Sessions } from './sessions.ts';

export type HelperSearch = {
  readonly sessions: Sessions;
  readonly prove: Proof;
  /** Where each helper listens unless another program does. */
  readonly ports: Readonly<Record<PageHelper, number>>;
};

/**
 * Lets a signed-in console reach encoder and lights. Anybody who has a login on this computer can make an account here, so
 * the browser must be the operator's own too. The host has looked at that already.
 */
export function pageHelperRoutes({ sessions, prove, ports }: HelperSearch): Hono {
  function allow(c: Context): void {
    if (!sessions.anyAccount(c)) throw new HttpRefusal(401, 'Sign in first.');
    const { isThisComputer, isHost } = connection(c);
    const isOperator = isHost || (isThisComputer && isOfOwnUser((c.env as HttpBindings).incoming.socket));
    if (!isOperator) throw new HttpRefusal(403, 'Only the operator of this computer reaches its encoder and lights.');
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
