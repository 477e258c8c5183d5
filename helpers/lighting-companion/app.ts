import { randomBytes } from 'node:crypto';
import type { Hono } from 'hono';
import { consoleOnly } from '../loopback.ts';

/** What the lighting companion answers. It can be found and paired with; it drives no light. */
export function companionApp(port: number): Hono {
  const pairing = { version: 1, url: `http://127.0.0.1:${port}`, token: randomBytes(32).toString('hex') };
  return consoleOnly(port).get('/discovery', (c) =>
    c.req.header('X-Corvellan-Discovery') === '1'
      ? c.json(pairing)
      : c.json({ error: 'Not a discovery request.' }, 403),
  );
}
