/*
 * Answers requests for the shared library, joining what the administrator published with what was
 * built into the interface. Publishing takes two requests: an upload gives an id, and a second
 * request names that id together with a name and a collection. The lists and files for readers
 * have addresses of their own, apart from the administrator's path.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Context, Hono, type Next } from 'hono';
import { fileResponse } from '../../../app/origin/asset-router.ts';
import {
  BACKGROUNDS_PATH,
  type BackgroundPack,
  isCatalog,
  readPackManifest,
} from '../../../app/shared/background-pack.ts';
import { mediaTypeOf } from '../../../app/shared/media-types.ts';
import { asRecord } from '../../../app/shared/record.ts';
import { atMost, HttpRefusal, nameOf, readFields, text } from '../requests.ts';
import type { SharedLibrary } from './shared-library.ts';

const ADMIN_PATH = '/api/admin/shared-library';

/** A build without ffmpeg has no backgrounds. */
const readBuilt = (file: string): unknown => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined);

/**
 * No `packs.json` means no packs; one that exists has to pass through `readPackManifest`.
 */
export function readBuiltPacks(folder: string): readonly BackgroundPack[] {
  const manifest = readBuilt(join(folder, 'packs.json'));
  return manifest ? readPackManifest(manifest) : [];
}

/** A name that comes from a file can be too long. Half a letter is none. */
const cut = (value: unknown, longest: number) =>
  nameOf(value)
    .slice(0, longest)
    .replace(/\p{Cs}$/u, '');

/** The administrator publishes; everybody reads. */
export function sharedLibraryRoutes(library: SharedLibrary, ui: string): Hono {
  // Read from disk at each call. If the catalog is missing or `isCatalog` rejects it, the
  // published backgrounds are still listed.
  function shipped() {
    const catalog = readBuilt(join(ui, BACKGROUNDS_PATH, 'catalog.json'));
    return isCatalog(catalog) ? catalog : [];
  }

  // An address that no listing has goes on to `next`, so a later handler can serve a built file
  // under the same prefix. The media type comes from the address, because the stored file is named
  // by its digest and has no extension.
  async function serveFile(c: Context, next: Next) {
    const file = library.fileAt(c.req.path);
    if (!file) return next();
    const response = await fileResponse(file, c.req.raw);
    response.headers.set('Content-Type', mediaTypeOf(c.req.path));
    return response;
  }

  return new Hono()
    .get('/api/shared-library', (c) => c.json({ luts: library.luts }))
    .get(`${BACKGROUNDS_PATH}packs.json`, (c) => c.json({ schema: 1, packs: library.packs }))
    .get(`${BACKGROUNDS_PATH}catalog.json`, (c) => c.json([...shipped(), ...library.backgrounds]))
    .on('GET', [`${BACKGROUNDS_PATH}*`, '/shared-luts/*'], serveFile)
    .get(ADMIN_PATH, (c) => {
      // The page needs just the number of built LUTs; anything but a list counts as 0.
      const { items: luts } = asRecord(readBuilt(join(ui, 'shared-luts', 'catalog.json')));
      return c.json({
        items: library.items,
        bundledLuts: Array.isArray(luts) ? luts.length : 0,
        bundledBackgrounds: shipped().length,
      });
    })
    .post(ADMIN_PATH, atMost(32), async (c) => {
      // An upload's body is the file itself, not fields, so this has to be settled before
      // `readFields` reads the body.
      if (c.req.query('action') === 'upload')
        return c.json({ id: library.upload(new Uint8Array(await c.req.arrayBuffer())) });
      const { kind, name, collection, file, poster } = await readFields(c);
      // The lengths count UTF-16 units. If unit 120 is the first half of an emoji, `cut` drops
      // that half and 119 units stay.
      const publication = {
        name: cut(name, 120),
        collection: cut(collection, 100),
        file: text(file),
        poster: text(poster),
      };
      if (!publication.name || !publication.collection)
        throw new HttpRefusal(400, 'A listing needs a name and a collection.');
      if (kind === 'lut') library.publishLut(publication);
      else if (kind === 'background') library.publishBackground(publication);
      else throw new HttpRefusal(400, 'Publish a LUT or a background.');
      return c.json({ ok: true });
    })
    .delete(ADMIN_PATH, atMost(1), async (c) => {
      // A list of `uploads` gives back files that were sent but not published; `discard` passes
      // over those that a listing has. Otherwise `id` names one listing to remove.
      const { id, uploads } = await readFields(c);
      if (Array.isArray(uploads)) library.discard(uploads.map(text));
      else library.remove(text(id));
      return c.json({ ok: true });
    });
}
