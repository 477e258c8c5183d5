/*
 * Counts visits after the rest of the service has answered, and gives the administrator's report.
 * A request is first compared with the installers' addresses, which count on any host, and then
 * with the public pages, which don't count on the service's own origin. The answer's status and
 * headers decide whether something was really delivered.
 */
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { settings } from '../../../app/settings.ts';
import { desktopDownloads } from '../../../app/shared/desktop-downloads.ts';
import { statisticsPeriods } from '../../../app/shared/statistics.ts';
import { connection, HttpRefusal } from '../requests.ts';
import type { Sessions } from '../sessions.ts';
import type { Statistics } from './statistics.ts';

const publicPages = ['/manual', '/download-help', '/privacy', '/data-deletion', '/legal'];
const platforms = ['windows', 'mac'] as const;
/**
 * Compared with the browser's own description of itself. A request without one passes and is
 * counted.
 */
const BOTS = /bot|crawl|spider|slurp|preview|monitor/i;

/** Counts the public pages and the installers that were really served. A count that can't be written fails nothing. */
export function countVisits(statistics: Statistics, sessions: Sessions): MiddlewareHandler {
  function count(c: Context): void {
    const { host, pathname, searchParams } = new URL(c.req.url);
    const { 'user-agent': browser = '', referer = '' } = c.req.header();
    if (c.req.method !== 'GET' || BOTS.test(browser)) return;
    // Two people with the same browser behind one address are one visitor.
    const visitor = `${connection(c).address} ${browser}`;
    const isDesktop = host === new URL(settings.serviceOrigin).host;

    const platform = platforms.find((one) => desktopDownloads[one].url === pathname);
    if (platform) {
      const { status, headers } = c.res;
      // An installer may be fetched in pieces. The piece that starts at byte 0 stands for the
      // whole download; one that starts with `bytes 5000-` continues it and isn't counted.
      if (status !== 200 && !headers.get('Content-Range')?.startsWith('bytes 0-')) return;
      // The file's tag changes with every release.
      statistics.countDownload(
        `${platform}_${isDesktop ? 'updates' : 'downloads'}`,
        headers.get('ETag') ?? '',
        visitor,
      );
      return;
    }
    // With 304 the browser shows the copy that it has, which is a view as well.
    if (isDesktop || ![200, 304].includes(c.res.status)) return;
    // The front page counts only without an `output` in its address and for somebody who isn't
    // signed in.
    const isFront = pathname === '/' && !searchParams.has('output') && !sessions.anyAccount(c);
    if (!isFront && !publicPages.includes(pathname)) return;
    // A missing or unreadable referrer, or one from this host, becomes `Direct`. Of others the
    // host name alone is kept, not the page.
    const from = URL.canParse(referer) ? new URL(referer) : undefined;
    const source = from?.hostname && from.host !== host ? from.hostname.slice(0, 100) : 'Direct';
    statistics.countView(pathname, source, visitor);
  }

  return async (c, next) => {
    await next();
    try {
      count(c);
    } catch (problem) {
      console.error(problem);
    }
  };
}

export const statisticsRoutes = (statistics: Statistics): Hono =>
  new Hono().get('/statistics', (c) => {
    const days = Number(c.req.query('days'));
    // A missing value becomes NaN, which equals no period, so `report` isn't asked for a length of
    // the caller's choosing.
    if (!statisticsPeriods.some((period) => period === days)) throw new HttpRefusal(400, 'Choose 1, 7, 30 or 90 days.');
    return c.json(statistics.report(days));
  });
