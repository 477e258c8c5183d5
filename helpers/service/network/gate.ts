/*
 * Sorts requests by where they come from and whether they are encrypted, and then lets them pass,
 * redirects them or refuses them. Plain requests from this computer pass untouched; a device in
 * the building gets everything while the network is wholly open. Anybody else is held to the
 * visits expected at the moment: the files of their pages, and a few actions at their relays.
 */
import type { Context, MiddlewareHandler, Next } from 'hono';
import { asRecord } from '../../../app/shared/record.ts';
import { REMOTE_CONTROL_PATH } from '../../../app/shared/remote-relay.ts';
import { chosenRoute } from '../../../app/ui/desktop/model/route.ts';
import { atMost, connection, HttpRefusal, text } from '../requests.ts';
import { isInBuilding } from './addresses.ts';
import type { Network, Visit } from './network.ts';
import { pageFiles } from './page-files.ts';

type Admission = {
  /** `app/ui/<page>.html`, which is served at `/<page>`. */
  readonly page: string;
  /**
   * The one path to which this visitor may post.
   */
  readonly relay: string;
  readonly actions: readonly string[];
};

/** All that a visitor gets. */
const admissions: Readonly<Record<Visit, Admission>> = {
  remote: {
    page: 'remote',
    relay: REMOTE_CONTROL_PATH,
    actions: ['join', 'phone-poll', 'command', 'media-begin', 'media-part'],
  },
  guests: { page: 'guest', relay: '/api/guest-room', actions: ['join', 'guest-poll', 'guest-signal', 'leave'] },
};

const signInPages = ['/', '/index.html', '/admin'];
const passwordRoutes = ['/api/accounts', '/api/admin-auth', '/api/admin/recovery', '/api/admin/customer-auth'];

const notOpen = () => new HttpRefusal(404, 'This is not open to other devices.');
const isRead = (c: Context) => ['GET', 'HEAD'].includes(c.req.method);

/** Decides what of the service an asker gets, by where they are and by which listener they came. */
export function networkGate(network: Network, ui: string): MiddlewareHandler {
  // Keeps the promise, not its result, so that requests arriving together share one reading of a
  // page's files.
  const files = new Map<string, Promise<ReadonlySet<string>>>();

  async function isOfPage(path: string, { page }: Admission): Promise<boolean> {
    if (!files.has(page)) files.set(page, pageFiles(ui, page));
    return path === `/${page}` || path === '/favicon.svg' || (await files.get(page))?.has(path) === true;
  }

  // With no visit expected, `open` is empty and both branches end in the 404.
  async function admit(c: Context, next: Next, visits: readonly Visit[]) {
    const open = visits.map((visit) => admissions[visit]);
    if (isRead(c)) {
      if (!(await Promise.all(open.map((one) => isOfPage(c.req.path, one)))).includes(true)) throw notOpen();
      return next();
    }
    const actions = open.find(({ relay }) => relay === c.req.path)?.actions;
    if (!actions) throw notOpen();
    return atMost(2)(c, async () => {
      // A body can be read once only, and the route behind still needs it; hence the clone. A
      // host's action such as `poll` isn't listed and stops here.
      const body = c.req.raw.clone().json();
      if (!actions.includes(text(asRecord(await body.catch(() => undefined)).action))) throw notOpen();
      await next();
    });
  }

  /** Plain http stays for receivers, which can't pass a warning about a certificate. No password travels by it. */
  async function withoutPasswords(c: Context, next: Next) {
    const { search } = new URL(c.req.url);
    const { path, method } = c.req;
    if (isRead(c) && signInPages.includes(path) && chosenRoute({ pathname: path, search }) !== 'program') {
      return c.redirect(network.origin + path + search);
    }
    if (method === 'POST' && passwordRoutes.includes(path)) throw new HttpRefusal(403, `Sign in at ${network.origin}`);
    return next();
  }

  return async (c, next) => {
    const { address, isThisComputer, isEncrypted } = connection(c);
    if (isThisComputer && !isEncrypted) return next();
    const isInside = isInBuilding(address);
    if (isInside && network.isWhollyOpen) return isEncrypted ? next() : withoutPasswords(c, next);
    // From outside the building nobody gets the remote control, even while the network is wholly
    // open.
    const visits: readonly Visit[] = isInside ? ['remote', 'guests'] : ['guests'];
    // Guests, for example, are expected while a room is in use and for 30 seconds after one with
    // guests was closed.
    const expected = visits.filter((visit) => network.isWhollyOpen || network.expects(visit));
    return admit(c, next, expected);
  };
}
