import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Hono } from 'hono';
import { fileResponse } from '../../app/origin/asset-router.ts';
import { BACKGROUNDS_PATH } from '../../app/shared/background-pack.ts';
import { desktopDownloads, lightingDownloads, releaseFeedPath } from '../../app/shared/desktop-downloads.ts';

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
  return new Hono()
    .on('GET', releaseFiles, (c, next) => {
      const file = join(releases, c.req.path);
      return existsSync(file) ? fileResponse(file, c.req.raw) : next();
    })
    .get(`${BACKGROUNDS_PATH}:name{[a-z0-9-]+\\.(?:json|mp4|jpg)}`, (c, next) => {
      const file = join(packs, c.req.param('name'));
      return existsSync(file) ? fileResponse(file, c.req.raw) : next();
    });
}
