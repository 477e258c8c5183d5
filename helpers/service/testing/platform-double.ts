/*
 * Runs a small HTTP server on a free local port and returns `apps`, the settings that point a
 * service at it. A sign-in passes through `/sign-in`, which remembers its query in `asked`, then
 * through `/token`, which checks the exchange against `asked` and hands out fixed tokens. The
 * platform addresses built with `to` each accept just one of those tokens, so a caller that skips
 * an exchange or a refresh is refused. Tests read `made` to see what was posted, and set
 * `consent.hasEnded` to make tokens fail.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { type Context, Hono } from 'hono';
import { onTestFinished } from 'vitest';
import type { PlatformApps } from '../platforms/routes.ts';

/** Stands for YouTube, Facebook and TikTok, as their documents describe them. Everybody signs in as Grace. */
export async function openPlatformDouble() {
  /** What was asked to be made, by the last word of its address. */
  const made: Record<string, unknown> = {};
  // Each sign-in replaces it, so a code can be redeemed only against the latest one.
  let asked: Record<string, string> = {};
  /** Set once Grace has taken her consent back. */
  const consent = { hasEnded: false };
  const refusal = (c: Context) => c.json({ error: { message: '<b>Not allowed</b>' } }, 401);
  // Ended consent is checked before the token, so even the right token then gets the 400 with code
  // 190.
  const to = (token: string, reply: object) => async (c: Context) => {
    if (consent.hasEnded) return c.json({ error: { message: 'Error validating access token', code: 190 } }, 400);
    if (c.req.header('Authorization') !== `Bearer ${token}`) return refusal(c);
    const body = c.req.header('Content-Type')?.includes('json') ? await c.req.json() : await c.req.parseBody();
    // A POST to `/liveBroadcasts/bind` is kept as `bind`, query and body merged. A second one to
    // the same word replaces the first.
    if (c.req.method === 'POST') made[c.req.path.replace(/.*\//, '')] = { ...c.req.query(), ...body };
    return c.json(reply);
  };
  const ingestionInfo = { ingestionAddress: 'rtmp://tube.test/live2', streamName: 'tube-key' };
  // The second page lacks the task 'CREATE_CONTENT', and no address here accepts its token.
  const pages = [
    { id: '7', name: 'Grace Church', tasks: ['CREATE_CONTENT'], access_token: 'token-page' },
    { id: '8', name: 'Bakery', tasks: ['ANALYZE'], access_token: 'token-other' },
  ];

  const { fetch } = new Hono()
    .get('/sign-in', (c) => {
      asked = c.req.query();
      return c.redirect(`${asked.redirect_uri}?code=granted&state=${asked.state}`);
    })
    .post('/token', async (c) => {
      const form = await c.req.parseBody();
      if (form.client_secret !== 'secret') return refusal(c);
      // Comes before the consent check, so this exchange works even after consent has ended.
      if (form.fb_exchange_token === 'token-short') return c.json({ access_token: 'token-long' });
      if (consent.hasEnded) return c.json({ error: 'invalid_grant', error_description: 'Bad Request' }, 400);
      if (form.refresh_token === 'token-lasting') return c.json({ access_token: 'token-fresh' });
      // With a `client_key` the verifier's hash in hex must equal the challenge of the sign-in.
      // Without one this is undefined, which fits only a sign-in that sent no challenge.
      const challenge = form.client_key && createHash('sha256').update(String(form.code_verifier)).digest('hex');
      const fits = form.code === 'granted' && form.redirect_uri === asked.redirect_uri;
      if (!fits || challenge !== asked.code_challenge) return refusal(c);
      return c.json({ access_token: 'token-short', refresh_token: 'token-lasting', scope: asked.scope });
    })
    .get('/channels', to('token-short', { items: [{ snippet: { title: 'Grace' } }] }))
    .post('/liveBroadcasts', to('token-fresh', { id: 'event' }))
    .post('/liveStreams', to('token-fresh', { id: 'feed', cdn: { ingestionInfo } }))
    .post('/liveBroadcasts/bind', to('token-fresh', {}))
    .get('/me', to('token-long', { name: 'Grace' }))
    .get('/me/permissions', to('token-long', { data: [{ permission: 'pages_show_list', status: 'granted' }] }))
    .get('/me/accounts', to('token-long', { data: pages }))
    .post('/7/live_videos', to('token-page', { id: '70', secure_stream_url: 'rtmps://book.test:443/rtmp/FB-70?s=1' }))
    .get('/user/info/', to('token-short', { data: { user: { display_name: 'Grace' } }, error: { code: 'ok' } }));

  const server = createAdaptorServer({ fetch }).listen(0, '127.0.0.1');
  // The port is known only once the server listens.
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const apiAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const addresses = { apiAddress, signInAddress: `${apiAddress}/sign-in`, tokenAddress: `${apiAddress}/token` };
  const app = { clientId: 'app', clientSecret: 'secret', ...addresses };
  const apps: PlatformApps = { youtube: app, facebook: app, tiktok: app };
  return { apps, made, consent };
}
