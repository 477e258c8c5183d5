import { Hono, type MiddlewareHandler } from 'hono';
import { Places } from './places.ts';
import { atMost, connection, isRecord, Refusal, readFields, text } from './requests.ts';
import type { Sessions } from './sessions.ts';

/** A console posts at least once a minute. One that was closed is forgotten. */
const FORGOTTEN_AFTER_MS = 10 * 60_000;

type Relay = {
  readonly code: string;
  readonly account: string;
  readonly browser: string;
  /** The whole answer as text: each receiver asks every second. */
  readonly answer: string;
  readonly postedAt: number;
};

const notSignedIn = () => new Refusal(401, 'Sign in to send Program to receivers');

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

  return new Hono()
    .post('/output-relay', knownSendersOnly, atMost(32), async (c) => {
      const { state, ...fields } = await readFields(c);
      const [id, code] = [text(fields.relayId), text(fields.code)];
      if (!/^[\w-]{1,80}$/.test(id) || !/^\d{6}$/.test(code) || !isRecord(state) || !isRecord(state.output)) {
        throw new Refusal(400, 'Invalid output relay message');
      }
      relays.forgetAbandoned();
      // After a restart, whoever knows a receiver's link may have come first.
      const opened = connection(c).isThisComputer && relays.isHeldByOtherDevice(id) ? undefined : relays.get(id);
      const browser = sessions.browser(c);
      const account = sessions.anyAccount(c);
      // A session that ends in the middle of a service must not freeze the screens: its console may go on.
      const owner = opened?.browser === browser ? opened.account : account;
      if (!owner || (opened && opened.account !== owner)) throw notSignedIn();
      const answer = JSON.stringify({ ok: true, state });
      relays.set(id, { code, account: owner, browser, answer, postedAt: now() }, connection(c));
      return c.json({ ok: true });
    })
    .get('/output-relay', (c) => {
      const relay = relays.get(c.req.query('relay') ?? '');
      if (!relay || relay.code !== c.req.query('code')) throw new Refusal(404, 'No console sends under this link');
      return c.body(relay.answer, 200, { 'Content-Type': 'application/json' });
    });
}
