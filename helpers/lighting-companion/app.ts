/*
 * Puts the companion's actions behind a chain of checks and turns their outcome into HTTP answers.
 * Hono runs handlers in the order in which they were added, so a request has to name its client
 * and claim the lease before it gets to a status or an order. One lease is shared by all requests
 * to the app. Orders come from a table of paths, and a Refusal thrown on the way is answered at
 * the end.
 */
import type { Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { LARGEST_SHOW } from '../../app/shared/lighting/parse-show.ts';
import { asRecord, type Loose } from '../../app/shared/record.ts';
import { REFUSAL_HEADER, Refusal, refuseUnless } from '../../app/shared/refusal.ts';
import { consoleOnly, type HelperRun, keyOnly } from '../loopback.ts';
import type { Companion } from './companion.ts';
import { Lease } from './lease.ts';

/** A snapshot holds a show and three looks, in up to three bytes a character. */
const LARGEST_REQUEST = 6 * LARGEST_SHOW;

/** What the owner may post. */
const ordersOf = (companion: Companion): Readonly<Record<string, (fields: Loose, body: unknown) => unknown>> => ({
  '/show': (_, show) => companion.post({ type: 'show', show }),
  '/command': (_, command) => companion.post(command),
  '/arm': ({ confirm }) => {
    // Throws before anything is turned on. Only a real true counts, not 1 or "true".
    refuseUnless(confirm === true, 'Turning output on must be confirmed');
    return companion.arm();
  },
  '/disarm': ({ stayLit }) => companion.disarm(stayLit === true),
  '/routes': (_, routes) => companion.rewire(() => companion.routes.replace(routes)),
  '/usb/connect': (wish) => companion.rewire(() => companion.usb.connect(wish)),
  '/usb/disconnect': (patch) => companion.rewire(() => companion.usb.disconnect(patch)),
  '/usb/test/start': (wish) => companion.startTest(wish),
  '/usb/test/value': (wish) => companion.holdTestByte(wish),
  '/usb/test/stop': () => companion.stopTest(),
  '/osc': ({ enabled, apply, confirm }) => {
    // Listening alone needs no confirmation: enabled without apply passes, and apply without
    // confirm is refused.
    refuseUnless(apply !== true || confirm === true, 'OSC lighting commands must be confirmed.');
    return companion.osc.choose(enabled === true, apply === true);
  },
  '/arttimecode': ({ enabled }) => companion.artNet.monitorTimecode(enabled === true),
  '/artnet-discover': ({ confirmLoopback }) => {
    refuseUnless(confirmLoopback === true, 'The scan of this computer must be confirmed.');
    return companion.artNet.discover();
  },
  ...companion.smart.orders,
});

/**
 * A missing header becomes an empty name, which the pattern below turns down because it wants 1 to
 * 80 characters.
 */
const clientOf = (c: Context): string => c.req.header('X-Corvellan-Client') ?? '';

/** The sentence is for the operator, and the code for the console. */
const refuse = (c: Context, { message, code }: Refusal, status: 400 | 401 | 409) =>
  c.text(message, status, { [REFUSAL_HEADER]: code ?? 'none' });

/** What the lighting companion answers. */
export function companionApp(run: HelperRun, companion: Companion): Hono {
  // Nobody waits for the release, so the request that ends a lease may be answered before it is
  // done.
  const lease = new Lease((stayLit) => void companion.release(stayLit));

  const app = consoleOnly(run)
    .use(keyOnly(run, (c) => refuse(c, new Refusal('Pairing required.', 'console-unpaired'), 401)))
    .get('/discovery', (c) =>
      c.req.header('X-Corvellan-Discovery') === '1'
        ? c.json({ version: 1, url: run.address, token: run.key })
        : c.text('Not a discovery request.', 403),
    )
    .use((c, next) =>
      /^[\w-]{1,80}$/.test(clientOf(c)) ? next() : Promise.resolve(c.text('The console did not name itself.', 400)),
    )
    .post('/disconnect', async (c) => {
      // A body that can't be read counts as empty, so a console can still leave, and then without
      // staying lit. This route comes before the claim below: leaving must not take the lease
      // first.
      const { stayLit } = asRecord(await c.req.json().catch(() => ({})));
      lease.leave(clientOf(c), stayLit === true);
      return c.json({});
    })
    .use(async (c, next) => {
      // This holds for reading too: a status or a list of devices is refused with 409 while there
      // is an obstacle.
      const obstacle = lease.claim(clientOf(c));
      return obstacle ? refuse(c, obstacle, 409) : next();
    })
    .use(bodyLimit({ maxSize: LARGEST_REQUEST, onError: (c) => c.text('That is too large for the companion.', 413) }))
    .get('/status', (c) => c.json(companion.status()))
    .get('/usb/devices', async (c) => c.json({ devices: await companion.usb.devices() }));

  // The table is built once, with the app. Its routes are added after the checks above, and so run
  // behind them.
  for (const [path, order] of Object.entries(ordersOf(companion))) {
    app.post(path, async (c) => {
      // As a Refusal, broken JSON is answered with 400 instead of being logged as a failure with
      // 500.
      const body: unknown = await c.req.json().catch(() => Promise.reject(new Refusal('The request can’t be read.')));
      // Its console may have left while the body came in.
      const obstacle = lease.claim(clientOf(c));
      if (obstacle) return refuse(c, obstacle, 409);
      // The order gets the body twice, as a record for picking fields and as it came. One that
      // returns nothing is answered with an empty object, so the console has JSON to read.
      return c.json((await order(asRecord(body), body)) ?? {});
    });
  }

  return app
    .notFound((c) => c.text('This companion can’t do that.', 404))
    .onError((problem, c) => {
      // Only the words of a Refusal reach the operator. Anything else goes to the log, and the
      // answer keeps to a general sentence.
      if (problem instanceof Refusal) return refuse(c, problem, 400);
      console.error(problem);
      return c.text('The lighting companion could not do that.', 500);
    });
}
