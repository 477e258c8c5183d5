import { type Context, Hono } from 'hono';
import { html, raw } from 'hono/html';
import { CSP, fileResponse, localPath, ORIGIN } from '../../app/asset-router.ts';
import { offlineWorkerPath } from '../../app/shared/offline-worker.ts';
import tokens from '../../app/ui/kit/tokens.css?inline';

/** Serves the interface to browsers, as the desktop program serves it to its own windows. */
export function pageRoutes(ui: string): Hono {
  return new Hono()
    .get('/remote', sentence('Phone remote', 'This version can’t be controlled from a phone yet.'))
    .get('/guest', sentence('Guest room', 'This version can’t bring guests on air yet.'))
    .get('/manual', sentence('User manual', 'The manual isn’t written yet.'))
    .get(offlineWorkerPath, (c) => {
      const script = "// Lets browsers offer to install the program. Pages load as if it weren't there.\n";
      return c.body(script, 200, { 'Content-Type': 'text/javascript; charset=utf-8', 'Cache-Control': 'no-cache' });
    })
    .get('*', (c) => {
      const { pathname } = new URL(c.req.url);
      const file = localPath(ORIGIN + pathname, ui);
      return file ? fileResponse(file, c.req.raw) : c.notFound();
    });
}

const sentence = (title: string, text: string) => (c: Context) => {
  c.header('Content-Security-Policy', CSP);
  return c.html(html`<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>${title} · Corvellan Halvane</title>
    <link rel="icon" href="/favicon.svg" />
    <style>
      ${raw(tokens)}
      main { display: grid; place-content: center; gap: var(--gap); height: 100%; padding: var(--gap-danger); text-align: center; }
      h1 { font: var(--type-title); }
      p { color: var(--text-muted); }
    </style>
  </head>
  <body>
    <main>
      <h1>${title}</h1>
      <p>${text}</p>
    </main>
  </body>
</html>`);
};
