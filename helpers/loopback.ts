import type { Server } from 'node:http';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { settings } from '../app/settings.ts';
import { REFUSAL_HEADER } from '../app/shared/refusal.ts';

const loopbackNames = ['127.0.0.1', 'localhost'];

/** The console: in the desktop program, or in a browser of this computer. */
const consoleOrigins = [
  settings.serviceOrigin,
  ...loopbackNames.map((name) => `http://${name}:${settings.servicePort}`),
];

/**
 * The door of a helper that pages call on this computer. Any web page can reach the port, and under a name of its own
 * too: only the console is answered.
 */
export function consoleOnly(port: number): Hono {
  const hosts = loopbackNames.map((name) => `${name}:${port}`);
  return new Hono()
    .use(async (c, next) => {
      const { host = '', origin = '' } = c.req.header();
      if (!hosts.includes(host) || !consoleOrigins.includes(origin)) {
        return c.json({ error: 'Only the Corvellan console may use this helper.' }, 403);
      }
      await next();
      c.header('Cache-Control', 'no-store');
    })
    .use(cors({ origin: consoleOrigins, maxAge: 600, exposeHeaders: [REFUSAL_HEADER] }))
    .notFound((c) => c.json({ error: 'This helper can’t do that.' }, 404));
}

/** Answers on this computer only. A port that is taken ends the process. */
export function listenOnLoopback({ fetch }: Hono, port: number): Server {
  const server = createAdaptorServer({ fetch }) as Server;
  server.once('error', ({ message }) => {
    console.error(message);
    process.exit(1);
  });
  return server.listen(port, '127.0.0.1');
}
