import { type Context, Hono } from 'hono';
import { html } from 'hono/html';
import {
  type ConnectablePlatform,
  connectablePlatformKeys,
  connectablePlatforms,
  type PlatformStatus,
} from '../../../app/shared/connectable-platforms.ts';
import { oneSentence } from '../pages.ts';
import { atMost, HttpRefusal, readFields } from '../requests.ts';
import type { Sessions } from '../sessions.ts';
import type { Connections } from './connections.ts';
import { facebook, listFacebookPages, prepareFacebookLive } from './facebook.ts';
import type { Connection, Platform, PlatformApp } from './platform.ts';
import { SignIns } from './sign-in.ts';
import { tiktok } from './tiktok.ts';
import { prepareYouTubeLive, youtube } from './youtube.ts';

const platforms: Readonly<Record<ConnectablePlatform, Platform>> = { youtube, facebook, tiktok };

export type PlatformApps = Readonly<Record<ConnectablePlatform, PlatformApp>>;

type PlatformServices = {
  readonly apps: PlatformApps;
  readonly connections: Connections;
  readonly sessions: Sessions;
  readonly now: () => number;
};

/** An account's connections to the streaming platforms, and the events that they prepare. */
export function platformRoutes({ apps, connections, sessions, now }: PlatformServices): Hono {
  function signedIn(c: Context): string {
    const account = sessions.anyAccount(c);
    if (!account) throw new HttpRefusal(401, 'Sign in to manage streaming platforms');
    return account;
  }

  function connected(c: Context, platform: ConnectablePlatform): Connection {
    const found = connections.find(signedIn(c), platform);
    if (!found) throw new HttpRefusal(409, `Connect ${connectablePlatforms[platform].name} first`);
    return found;
  }

  function oauthRoutes(platform: ConnectablePlatform): Hono {
    const { name, holder } = connectablePlatforms[platform];
    const app = apps[platform];
    const signIns = new SignIns(name, platforms[platform], app, now);
    const begin = (c: Context) => signIns.begin(c, signedIn(c), `/api/${platform}/oauth/callback`);

    return (
      new Hono()
        .get('/status', (c) => {
          const account = signedIn(c);
          const found = connections.find(account, platform);
          const told = found ? { [holder]: found.name, scope: found.scope } : platforms[platform].lacking(app);
          return c.json<PlatformStatus>({
            connected: found !== undefined,
            ...told,
            signingIn: signIns.isUnderWay(account) || undefined,
          });
        })
        .get('/start', (c) => c.redirect(begin(c)))
        // For the desktop program, which hands the address to the system's browser.
        .post('/start', (c) => c.json({ url: begin(c) }))
        .get('/callback', async (c) => {
          const { state = '', code = '' } = c.req.query();
          try {
            await signIns.finish(state, code, (account, connection) => connections.keep(account, platform, connection));
            return c.html(oneSentence(name, `${name} is connected. Close this tab, and return to Corvellan.`));
          } catch (problem) {
            if (!(problem instanceof HttpRefusal)) throw problem;
            return c.html(oneSentence(name, String(html`${problem.message}`)), problem.status);
          }
        })
        .post('/disconnect', (c) => {
          connections.forget(signedIn(c), platform);
          return c.json({ ok: true });
        })
    );
  }

  const routes = new Hono();
  for (const platform of connectablePlatformKeys) routes.route(`/${platform}/oauth`, oauthRoutes(platform));
  return routes
    .post('/youtube/live/private', atMost(1), async (c) =>
      c.json(await prepareYouTubeLive(apps.youtube, connected(c, 'youtube'), await readFields(c), now())),
    )
    .get('/facebook/pages', async (c) => c.json(await listFacebookPages(apps.facebook, connected(c, 'facebook'))))
    .post('/facebook/live/prepare', atMost(1), async (c) =>
      c.json(await prepareFacebookLive(apps.facebook, connected(c, 'facebook'), await readFields(c))),
    );
}
