import { createHash } from 'node:crypto';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { tableNamesIn } from '../../app/shared/number-tables.ts';
import { Places } from './places.ts';
import { atMost, connection, HttpRefusal, isRecord, readFields, text } from './requests.ts';
import type { Sessions } from './sessions.ts';

/** A console posts at least once a minute. One that was closed is forgotten. */
const FORGOTTEN_AFTER_MS = 10 * 60_000;

/** Of seven megabytes each at most: all layers of the master colours, and some cameras. */
const MOST_TABLES_OF_OTHER_DEVICES = 12;

type Relay = {
  readonly code: string;
  readonly account: string;
  readonly browser: string;
  /** The whole answer, ready to be sent: each receiver asks every second. */
  readonly answer: Uint8Array;
  /** The LUTs that the answer names; nothing for one that the console has yet to send. */
  readonly tables: Map<string, Uint8Array | undefined>;
  readonly postedAt: number;
};

const PIECE = 2 ** 16;

/** As fast as it is read: sent as one, it would lie in memory once more for each device that reads none of it. */
function inPieces(c: Context, content: Uint8Array, type: string) {
  let sent = 0;
  const pieces = new ReadableStream<Uint8Array>({
    pull(stream) {
      if (sent < content.length) stream.enqueue(content.subarray(sent, sent + PIECE));
      else stream.close();
      sent += PIECE;
    },
  });
  return c.body(pieces, 200, { 'Content-Type': type, 'Content-Length': String(content.length) });
}

const notSignedIn = () => new HttpRefusal(401, 'Sign in to send Program to receivers');

export type RelayServices = { readonly sessions: Sessions; readonly now: () => number };

/** Carries Program to receivers on other devices. In memory only: after a restart the next post fills it again. */
export function outputRelayRoutes({ sessions, now }: RelayServices): Hono {
  const relays = new Places<Relay>(({ postedAt }) => postedAt < now() - FORGOTTEN_AFTER_MS);

  /** Before the body is read: a large one holds up everybody while it is parsed. */
  const knownSendersOnly: MiddlewareHandler = async (c, next) => {
    const browser = sessions.browser(c);
    if (!sessions.anyAccount(c) && !relays.some((relay) => relay.browser === browser)) throw notSignedIn();
    await next();
  };

  function linkedRelay(c: Context): Relay {
    const relay = relays.get(c.req.query('relay') ?? '');
    if (!relay || relay.code !== c.req.query('code')) throw new HttpRefusal(404, 'No console sends under this link');
    return relay;
  }

  return new Hono()
    .post('/output-relay', knownSendersOnly, atMost(32), async (c) => {
      const { state, ...fields } = await readFields(c);
      const [id, code] = [text(fields.relayId), text(fields.code)];
      if (!/^[\w-]{1,80}$/.test(id) || !/^\d{6}$/.test(code) || !isRecord(state) || !isRecord(state.output)) {
        throw new HttpRefusal(400, 'Invalid output relay message');
      }
      relays.forgetAbandoned();
      // After a restart, whoever knows a receiver's link may have come first.
      const opened = connection(c).isThisComputer && relays.isHeldByOtherDevice(id) ? undefined : relays.get(id);
      const browser = sessions.browser(c);
      const account = sessions.anyAccount(c);
      // A session that ends in the middle of a service must not freeze the screens: its console may go on.
      const owner = opened?.browser === browser ? opened.account : account;
      if (!owner || (opened && opened.account !== owner)) throw notSignedIn();
      const answer = Buffer.from(JSON.stringify({ ok: true, state }));
      const names = tableNamesIn(state).slice(
        0,
        connection(c).isThisComputer ? undefined : MOST_TABLES_OF_OTHER_DEVICES,
      );
      const tables = new Map(names.map((name) => [name, opened?.tables.get(name)]));
      relays.set(id, { code, account: owner, browser, answer, tables, postedAt: now() }, connection(c));
      const missing = names.filter((name) => !tables.get(name));
      return c.json({ ok: true, ...(missing.length > 0 && { missing }) });
    })
    .get('/output-relay', (c) => inPieces(c, linkedRelay(c).answer, 'application/json'))
    .post('/output-relay/tables/:name', knownSendersOnly, atMost(7), async (c) => {
      const bytes = new Uint8Array(await c.req.arrayBuffer());
      const [{ tables }, name] = [linkedRelay(c), c.req.param('name')];
      // Only the console names tables, and a name is the hash: whoever sends one can't send another look.
      const isNamed = tables.has(name) && createHash('sha256').update(bytes).digest('hex') === name;
      if (!isNamed) throw new HttpRefusal(400, 'Program names no such table');
      tables.set(name, bytes);
      return c.json({ ok: true });
    })
    .get('/output-relay/tables/:name', (c) => {
      const table = linkedRelay(c).tables.get(c.req.param('name'));
      if (!table) throw new HttpRefusal(404, 'The console has not sent this table');
      return inPieces(c, table, 'application/octet-stream');
    });
}
