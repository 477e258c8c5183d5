/*
 * Builds the whole service: it opens the database, makes the shared stores and counters, and joins
 * the routes into one Hono app. A request passes the middleware in the order of registration, then
 * the first route that answers it; errors thrown on the way become JSON in one handler. Order
 * therefore carries meaning here: guards stand before what they guard, and catch-all routes after
 * the specific ones. The caller gets a fetch function, the network and a way to close.
 */
import { join } from 'node:path';
import { Hono } from 'hono';
import { except } from 'hono/combine';
import { settings } from '../../app/settings.ts';
import { Refusal } from '../../app/shared/refusal.ts';
import { accountRoutes } from './accounts.ts';
import { administratorOnly, adminRoutes } from './admin.ts';
import { Attempts } from './attempts.ts';
import { bibleRoutes } from './bible.ts';
import { BibleTexts } from './bible-texts.ts';
import { openDatabase } from './database.ts';
import { downloadRoutes } from './downloads.ts';
import { fixtureCommunityRoutes } from './fixture-community.ts';
import { generationRoutes } from './generation.ts';
import { guestRoomRoutes } from './guest-rooms.ts';
import { type Interference, interfere } from './interference.ts';
import { networkGate } from './network/gate.ts';
import { HttpsListener, type HttpsOptions } from './network/https-listener.ts';
import { Network, type NetworkOptions } from './network/network.ts';
import { outputRelayRoutes } from './output-relay.ts';
import { customerPasswordRoutes } from './owner/customer-passwords.ts';
import { recoveryRoutes } from './owner/recovery.ts';
import { SharedLibrary } from './owner/shared-library.ts';
import { readBuiltPacks, sharedLibraryRoutes } from './owner/shared-library-routes.ts';
import { Statistics } from './owner/statistics.ts';
import { countVisits, statisticsRoutes } from './owner/visits.ts';
import { type HelperSearch, pageHelperRoutes } from './page-helpers.ts';
import { pageRoutes } from './pages.ts';
import type { PictureProvider } from './picture-provider.ts';
import { Connections } from './platforms/connections.ts';
import { type PlatformApps, platformRoutes } from './platforms/routes.ts';
import { remoteControlRoutes } from './remote/routes.ts';
import { fewBodiesAtOnce, HttpRefusal, ownNamesOnly, ownPagesOnly } from './requests.ts';
import { Sessions } from './sessions.ts';
import { settingsRoutes } from './settings.ts';
import { SetupLinks } from './setup-links.ts';
import { UPLOADS_PATH, uploadRoutes } from './uploads/routes.ts';
import { UploadStore } from './uploads/store.ts';

export type ServiceOptions = {
  /** The folder of the database and of the files for the owner of this computer. */
  readonly data: string;
  /** The folder of the built interface. */
  readonly ui: string;
  /** The folder of the background packs on offer. */
  readonly packs: string;
  /** Without it consoles reach no encoder and no lights. */
  readonly helpers?: Omit<HelperSearch, 'sessions'>;
  /** How other devices reach it. */
  readonly reach: NetworkOptions & HttpsOptions;
  /**
   * Replaces both clocks below, so a test that moves it moves wall time and call time together.
   */
  readonly now?: () => number;
  /** Otherwise that of the settings. */
  readonly provider?: PictureProvider;
  /** For tests: how much room the disk has. */
  readonly freeBytes?: () => number;
  /** Unless given, those of the settings. */
  readonly platforms?: PlatformApps;
  /** For tests: what happens to a request in place of its answer. */
  readonly interfere?: (request: Request) => Interference | undefined;
};

/** The web service of one installation: accounts, the relay for receivers, Bible texts, and the interface for browsers. */
export function createService({ data, ui, packs, reach, now: clock, interfere: choose, ...more }: ServiceOptions) {
  const now = clock ?? Date.now;
  // For calls: where a clock that is set leaps ahead, every guest would seem long gone.
  const steadyNow = clock ?? (() => performance.now());
  const database = openDatabase(data);
  const sessions = new Sessions(database, now);
  // One instance for all routes, so that wrong administrator passwords count together, whether
  // typed at the sign-in or sent along with a protected request.
  const attempts = new Attempts(now);
  const connections = new Connections(database, data);
  const setupLinks = new SetupLinks(data, database, now);
  const uploads = new UploadStore({ folder: join(data, 'uploads'), database, now, freeBytes: more.freeBytes });
  const provider = more.provider ?? { key: settings.aiKey, address: settings.aiAddress, model: settings.aiModel };
  const administration = { folder: data, sessions, attempts };
  const statistics = new Statistics(database, data, now);
  const sharedLibrary = new SharedLibrary({
    folder: join(data, 'shared-library'),
    database,
    now,
    // Passed as a function, so the packs are read when the library asks for them and not while the
    // service is put together.
    builtPacks: () => readBuiltPacks(packs),
  });

  const app = new Hono();
  // The listener needs the app's fetch, so the app has to exist first. It is still empty at this
  // point, but routes added below are served too, since they join the same app.
  const network = new Network(reach, new HttpsListener(reach, join(data, 'tls'), app.fetch));
  app.onError((error, c) => {
    // The details stand before `error`, so they can add fields, such as `requiresPasswordSetup`,
    // but cannot replace the sentence.
    if (error instanceof HttpRefusal)
      return c.json({ ok: false, ...error.details, error: error.message }, error.status);
    if (error instanceof Refusal) return c.json({ ok: false, code: error.code, error: error.message }, 400);
    // What arrives here was not thrown as a refusal. Its message goes to the log only, and the
    // browser gets a general sentence.
    console.error(error);
    const isFull = 'code' in error && error.code === 'SQLITE_FULL';
    const sentence = isFull
      ? 'The disk is full. Make room on it and try again.'
      : 'The service failed. Please try again.';
    return c.json({ ok: false, error: sentence }, isFull ? 507 : 500);
  });
  // Registered first, so a test's interference comes before the checks and routes below.
  if (choose) app.use(interfere(choose));
  app.use(ownNamesOnly([reach.networkAddress, reach.guestAddress]), ownPagesOnly);
  // An upload goes straight to the disk, and its sender's console must go on working meanwhile.
  app.use(except(UPLOADS_PATH, fewBodiesAtOnce()), networkGate(network, ui));
  // The header is set on the way back, after the route has answered. Refusals thrown further in
  // get it too, because Hono has turned them into responses by then.
  app.use('/api/*', async (c, next) => {
    await next();
    c.header('Cache-Control', 'no-store');
  });
  // Has to precede the routes mounted under `/api/admin`, or they would answer unguarded. The
  // pattern ends in a slash and star, so `/api/admin-auth` stays outside it and the administrator
  // can still sign in.
  app.use('/api/admin/*', administratorOnly(sessions));
  app.use(countVisits(statistics, sessions));
  app.route('/api', accountRoutes({ database, sessions, attempts, setupLinks, network, now }));
  app.route('/api', adminRoutes(administration));
  app.route('/api', outputRelayRoutes({ sessions, now }));
  // The only routes here on the steady clock; the others that take a clock get wall time.
  app.route('/api', guestRoomRoutes({ sessions, network, now: steadyNow }));
  app.route('/api', platformRoutes({ apps: more.platforms ?? settings.platforms, connections, sessions, now }));
  app.route('/', remoteControlRoutes({ database, sessions, network, now }));
  app.route('/', uploadRoutes({ uploads, sessions }));
  app.route('/api', generationRoutes({ uploads, sessions, provider }));
  app.route('/api', fixtureCommunityRoutes({ database, sessions }));
  app.route('/api/bible', bibleRoutes(new BibleTexts()));
  app.route('/api', settingsRoutes());
  // Without helpers these paths are not registered and end in the 404 for unknown services below.
  if (more.helpers) app.route('/api', pageHelperRoutes({ ...more.helpers, sessions }));
  app.route('/api/admin', statisticsRoutes(statistics));
  app.route('/api/admin', recoveryRoutes({ ...administration, database, network }));
  app.route('/api/admin', customerPasswordRoutes({ ...administration, database, setupLinks, network, now }));
  app.route('/', sharedLibraryRoutes(sharedLibrary, ui));
  // Has to come after the API routes, which it would otherwise hide, and before the pages, so that
  // a mistyped API address gets JSON and not the interface.
  app.all('/api/*', (c) => c.json({ ok: false, error: 'This version has no such service.' }, 404));
  app.route('/', downloadRoutes({ releases: join(data, 'releases'), packs }));
  app.route('/', pageRoutes(ui));

  return {
    fetch: app.fetch,
    network,
    async close(): Promise<void> {
      // The network goes first: requests that still came in after the database had closed would
      // fail in their queries.
      await network.close();
      database.close();
    },
  };
}
