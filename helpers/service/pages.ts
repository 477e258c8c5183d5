import { join } from 'node:path';
import { Hono } from 'hono';
import { fileResponse, localPath, ORIGIN } from '../../app/origin/asset-router.ts';
import { offlineWorkerPath } from '../../app/shared/offline-worker.ts';

/** A window of the desktop program has no button that leads back. */
const notHere = `<!doctype html>
<html lang="en">
  <meta name="color-scheme" content="dark" />
  <title>Not on this computer · Corvellan Halvane</title>
  <p>This isn’t on this computer. <a href="/">Return to Corvellan</a></p>
</html>
`;

/** For somebody's phone, or another browser. Both texts are markup. */
export const oneSentence = (title: string, sentence: string) => `<!doctype html>
<html lang="en">
  <meta name="color-scheme" content="dark" />
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <title>${title} · Corvellan Halvane</title>
  <p style="margin: 2rem; font: 1.125rem/1.5 system-ui">${sentence}</p>
</html>
`;

/** For anybody to read. Streaming platforms ask their apps for a page on privacy and one on deleting data. */
const publicPages = ['/manual', '/download-help', '/privacy', '/data-deletion', '/legal'];

/** Serves the interface to browsers, as the desktop program serves it to its own windows. */
export function pageRoutes(ui: string): Hono {
  return (
    new Hono()
      .on('GET', publicPages, (c) => fileResponse(join(ui, `${c.req.path}.html`), c.req.raw))
      // Every control in every state, for whoever works on the interface.
      .get('/kit', (c) => fileResponse(join(ui, 'kit.html'), c.req.raw))
      .get('/looks', (c) => fileResponse(join(ui, 'looks.html'), c.req.raw))
      .get('/remote', (c) => fileResponse(join(ui, 'remote.html'), c.req.raw))
      .get('/guest', async (c) => {
        const page = await fileResponse(join(ui, 'guest.html'), c.req.raw);
        // Its address holds the invitation.
        page.headers.set('Referrer-Policy', 'no-referrer');
        return page;
      })
      .get(offlineWorkerPath, (c) => {
        const script = "// Lets browsers offer to install the program. Pages load as if it weren't there.\n";
        return c.body(script, 200, { 'Content-Type': 'text/javascript; charset=utf-8', 'Cache-Control': 'no-cache' });
      })
      .get('*', (c) => {
        const { pathname } = new URL(c.req.url);
        const file = localPath(ORIGIN + pathname, ui);
        return file ? fileResponse(file, c.req.raw) : c.html(notHere, 404);
      })
  );
}
