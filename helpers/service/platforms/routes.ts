import { type Context, Hono } from 'hono';
import { html } from 'hono/html';
import { oneSentence } from '../pages.ts';
import { atMost, Refusal, readFields } from '../requests.ts';
import type { Sessions } from '../sessions.ts';
import type { Connections } from './connections.ts';
import { facebook, listFacebookPages, prepareFacebookLive } from './facebook.ts';
import type { Connection, PlatformApp, PlatformName } from './platform.ts';
import { SignIns } from './sign-in.ts';
import { tiktok } from './tiktok.ts';
import { prepareYouTubeLive, youtube } from './youtube.ts';

const platforms = { youtube, facebook, tiktok } as const;

export type PlatformApps = Readonly<Record<PlatformName, PlatformApp>>;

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
    if (!account) throw new Refusal(401, 'Sign in to manage streaming platforms');
    return account;
  }

  function connected(c: Context, name: PlatformName): Connection {
    const found = connections.find(signedIn(c), name);
    if (!found) throw new Refusal(409, `Connect ${platforms[name].title} first`);
    return found;
  }

  function oauthRoutes(name: PlatformName): Hono {
    const [platform, app] = [platforms[name], apps[name]];
    const signIns = new SignIns(platform, app, now);
    const begin = (c: Context) => signIns.begin(c, signedIn(c), `/api/${name}/oauth/callback`);
    const lacking =
      name === 'facebook' && app.clientId
        ? !app.clientSecret && { missingClientSecret: true }
        : !(app.clientId && app.clientSecret) && { missingConfig: true };

    return (
      new Hono()
        .get('/status', (c) => {
          const account = signedIn(c);
          const found = connections.find(account, name);
          const told = found ? { [platform.nameMember]: found.name, scope: found.scope } : lacking;
          return c.json({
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
            await signIns.finish(state, code, (account, connection) => connections.keep(account, name, connection));
            return c.html(
              oneSentence(platform.title, `${platform.title} is connected. Close this tab, and return to Corvellan.`),
            );
          } catch (problem) {
            if (!(problem instanceof Refusal)) throw problem;
            return c.html(oneSentence(platform.title, String(html`${problem.message}`)), problem.status);
          }
        })
        .post('/disconnect', (c) => {
          connections.forget(signedIn(c), name);
          return c.json({ ok: true });
        })
    );
  }

  return new Hono()
    .route('/youtube/oauth', oauthRoutes('youtube'))
    .route('/facebook/oauth', oauthRoutes('facebook'))
    .route('/tiktok/oauth', oauthRoutes('tiktok'))
    .post('/youtube/live/private', atMost(1), async (c) =>
      c.json(await prepareYouTubeLive(apps.youtube, connected(c, 'youtube'), await readFields(c), now())),
    )
    .get('/facebook/pages', async (c) => c.json(await listFacebookPages(apps.facebook, connected(c, 'facebook'))))
    .post('/facebook/live/prepare', atMost(1), async (c) =>
      c.json(await prepareFacebookLive(apps.facebook, connected(c, 'facebook'), await readFields(c))),
    );
}
