import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Hono } from 'hono';
import { fileResponse } from '../../app/origin/asset-router.ts';
import { BACKGROUNDS_PATH } from '../../app/shared/background-pack.ts';
import { desktopDownloads, lightingDownloads, releaseFeedPath } from '../../app/shared/desktop-downloads.ts';
import { isReleaseOf } from '../../app/shared/download-feed.ts';

const releaseFiles = [
  ...Object.values(desktopDownloads).flatMap((installer) => [releaseFeedPath(installer), installer.url]),
  ...Object.values(lightingDownloads),
  '/Corvellan-Halvane-iPad-Setup.html',
];

type Folders = {
  /** Where the owner of this computer puts a release: each file under its own address. */
  readonly releases: string;
  /** The background packs and their list. */
  readonly packs: string;
};

/** What the desktop program fetches: releases and background packs. What isn't there is left to the pages. */
export function downloadRoutes({ releases, packs }: Folders): Hono {
  const routes = new Hono();
  for (const installer of Object.values(desktopDownloads)) {
    // From the release's record, so that the file and the page never name two checksums. `sha256sum -c` reads it.
    routes.get(`${installer.url}.sha256`, async (c, next) => {
      const record: unknown = await readFile(join(releases, releaseFeedPath(installer)), 'utf8')
        .then(JSON.parse)
        .catch(() => undefined);
      if (!isReleaseOf(installer, record)) return next();
      return c.text(`${record.sha256}  ${basename(installer.url)}\n`, 200, { 'Cache-Control': 'no-cache' });
    });
  }
  return routes
    .on('GET', releaseFiles, (c, next) => {
      const file = join(releases, c.req.path);
      return existsSync(file) ? fileResponse(file, c.req.raw) : next();
    })
    .get(`${BACKGROUNDS_PATH}:name{[a-z0-9-]+\\.(?:json|mp4|jpg)}`, (c, next) => {
      const file = join(packs, c.req.param('name'));
      return existsSync(file) ? fileResponse(file, c.req.raw) : next();
    });
}
