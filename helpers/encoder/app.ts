import type { Hono } from 'hono';
import { settings } from '../../app/settings.ts';
import { consoleOnly } from '../loopback.ts';

/** What the encoder bridge answers. It is there, and says that it encodes nothing. */
export function encoderApp(port: number): Hono {
  return consoleOnly(port).get('/health', (c) =>
    c.json({
      ok: true,
      encoderVersion: settings.version,
      encoderReady: false,
      encoderError: 'This version of the encoder can’t stream.',
    }),
  );
}
