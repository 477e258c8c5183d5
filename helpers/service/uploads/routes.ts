import { join } from 'node:path';
import { type Context, Hono } from 'hono';
import { fileResponse } from '../../../app/origin/asset-router.ts';
import { HttpRefusal } from '../requests.ts';
import type { Sessions } from '../sessions.ts';
import { fileOfForm } from './form.ts';
import type { UploadStore } from './store.ts';

export const UPLOADS_PATH = '/api/user-assets';

export type UploadServices = { readonly uploads: UploadStore; readonly sessions: Sessions };

/** An account lists, adds and deletes its own. Whoever knows an address may read it: receivers aren't signed in. */
export function uploadRoutes({ uploads, sessions }: UploadServices): Hono {
  function signedIn(c: Context): string {
    const account = sessions.anyAccount(c);
    if (!account) throw new HttpRefusal(401, 'Sign in to use uploads');
    return account;
  }

  return new Hono()
    .get(UPLOADS_PATH, (c) => c.json({ assets: uploads.list(signedIn(c)) }))
    .post(UPLOADS_PATH, async (c) => {
      const account = signedIn(c);
      uploads.needRoomFor(Number(c.req.header('Content-Length') ?? 0));
      const { name, content } = await fileOfForm(c.req.raw);
      return c.json({ asset: await uploads.save(account, name, content) });
    })
    .delete(UPLOADS_PATH, async (c) => {
      await uploads.remove(signedIn(c), c.req.query('key') ?? '');
      return c.json({ ok: true });
    })
    .get('/uploads/:key{[0-9a-f]{32}\\.[a-z0-9]+}', async (c) => {
      const response = await fileResponse(join(uploads.folder, c.req.param('key')), c.req.raw);
      // An SVG file can hold a script, which must not run as a page of ours.
      response.headers.set('Content-Security-Policy', 'sandbox');
      response.headers.set('X-Content-Type-Options', 'nosniff');
      return response;
    });
}
