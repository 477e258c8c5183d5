import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { Server } from 'node:http';
import { createAdaptorServer } from '@hono/node-server';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { cors } from 'hono/cors';
import {
  answerTo,
  CHALLENGE_HEADER,
  doorOf,
  GREETING_PATH,
  greet,
  isSame,
  NO_PORT,
  PROOF_HEADER,
  portsFrom,
  RUN_HEADER,
} from '../app/runtime/helper-greeting.ts';
import type { Proof } from '../app/runtime/secret.ts';
import { settings } from '../app/settings.ts';
import { type HelperDoor, type PageHelper, SEAL_HEADER } from '../app/shared/helper-door.ts';
import { REFUSAL_HEADER } from '../app/shared/refusal.ts';

const loopbackNames = ['127.0.0.1', 'localhost'];

/** The console: in the desktop program, or in a browser of this computer, wherever the service has found a port. */
const consoleOrigins = [
  settings.serviceOrigin,
  ...portsFrom(settings.servicePort).flatMap((port) => loopbackNames.map((name) => `http://${name}:${port}`)),
];

/** One run of a helper at its port. */
export type HelperRun = HelperDoor & { readonly answer: (challenge: string) => string; readonly run: string };

export function newRun(name: PageHelper, port: number, prove: Proof): HelperRun {
  const run = randomBytes(16).toString('hex');
  return { ...doorOf(prove, port, run), run, answer: (challenge) => answerTo(challenge, prove, name, port, run) };
}

/**
 * The door of a helper that pages call on this computer. Any web page can reach the port, under a name of its own too, and
 * any user's programs: only the console is answered. Whoever asks for a greeting learns whose helper this is, if they know.
 */
export function consoleOnly({ address, run, answer }: HelperRun): Hono {
  const { port } = new URL(address);
  const hosts = loopbackNames.map((name) => `${name}:${port}`);
  return new Hono()
    .get(GREETING_PATH, (c) => {
      const proof = answer(c.req.header(CHALLENGE_HEADER) ?? '');
      return c.body(null, 204, { [RUN_HEADER]: run, [PROOF_HEADER]: proof });
    })
    .use(async (c, next) => {
      const { host = '', origin = '' } = c.req.header();
      if (!hosts.includes(host) || !consoleOrigins.includes(origin)) {
        return c.json({ error: 'Only the Corvellan console may use this helper.' }, 403);
      }
      await next();
      c.header('Cache-Control', 'no-store');
    })
    .use(cors({ origin: consoleOrigins, maxAge: 600, exposeHeaders: [REFUSAL_HEADER, SEAL_HEADER] }))
    .notFound((c) => c.json({ error: 'This helper can’t do that.' }, 404));
}

/** Lets nobody on without the key, and shows the others the seal. */
export function keyOnly({ key, seal }: HelperDoor, refuse: (c: Context) => Response): MiddlewareHandler {
  return async (c, next) => {
    if (!isSame(c.req.header('Authorization') ?? '', `Bearer ${key}`)) return refuse(c);
    await next();
    c.header(SEAL_HEADER, seal);
  };
}

/**
 * Answers on this computer only. Where another program holds the port, the next one is tried; a helper of the same data
 * folder that runs already ends this one.
 */
export async function listenOnLoopback(
  name: PageHelper,
  firstPort: number,
  prove: Proof,
  appOf: (run: HelperRun) => Hono,
): Promise<Server> {
  for (const port of portsFrom(firstPort)) {
    const server = createAdaptorServer({ fetch: appOf(newRun(name, port, prove)).fetch }) as Server;
    try {
      await once(server.listen(port, '127.0.0.1'), 'listening');
      return server;
    } catch (problem) {
      console.error((problem as Error).message);
      const runsAlready = await greet(name, port, prove).then(
        () => true,
        () => false,
      );
      if (runsAlready) return process.exit(1);
    }
  }
  return process.exit(NO_PORT);
}
