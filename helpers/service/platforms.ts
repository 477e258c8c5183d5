import { type Context, Hono } from 'hono';
import type { Database } from 'libsql';
import { Refusal } from './requests.ts';
import type { Sessions } from './sessions.ts';

export type PlatformServices = { readonly database: Database; readonly sessions: Sessions };

/** Under which member each platform's status names who is connected. */
const nameMembers = { youtube: 'channelTitle', facebook: 'accountName', tiktok: 'accountName' } as const;

/** An account's connections to the streaming platforms. */
export function platformRoutes({ database, sessions }: PlatformServices): Hono {
  function signedIn(c: Context): string {
    const account = sessions.anyAccount(c);
    if (!account) throw new Refusal(401, 'Sign in to manage streaming platforms');
    return account;
  }

  const routes = new Hono();
  for (const [platform, nameMember] of Object.entries(nameMembers)) {
    routes.get(`/${platform}/oauth/status`, (c) => {
      const found = database
        .prepare('SELECT name FROM platform_connections WHERE account = ? AND platform = ?')
        .get(signedIn(c), platform) as { name: string } | undefined;
      // The service is registered with no platform, so it has no credentials with which to make a connection.
      return c.json(found ? { connected: true, [nameMember]: found.name } : { connected: false, missingConfig: true });
    });
    routes.post(`/${platform}/oauth/disconnect`, (c) => {
      database
        .prepare('DELETE FROM platform_connections WHERE account = ? AND platform = ?')
        .run(signedIn(c), platform);
      return c.json({ ok: true });
    });
  }
  return routes;
}
