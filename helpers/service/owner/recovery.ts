/*
 * Gives the administrator an overview of the stored data and hands it out for a backup: the
 * database as one copy, the settings, and the files as a paged list and then slice by slice. The
 * list gives each file a tag made of size and time of change, and each request for a slice must
 * bring it back, so a file that changes during the backup is noticed. Each handing out needs the
 * password again.
 */
import { randomUUID } from 'node:crypto';
import { open, readdir, readFile, rm, stat } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { Hono } from 'hono';
import type { Database } from 'libsql';
import { settings } from '../../../app/settings.ts';
import { connectablePlatformKeys, connectablePlatforms } from '../../../app/shared/connectable-platforms.ts';
import { type RecoveryOverview, SLICE_BYTES, type StoredFile } from '../../../app/shared/recovery-backup.ts';
import { type AdminServices, readWithPassword } from '../admin.ts';
import type { Network } from '../network/network.ts';
import { atMost, connection, type Fields, HttpRefusal, text } from '../requests.ts';

type Services = AdminServices & { readonly database: Database; readonly network: Network };

/** Keys, certificates and the administrator's password lie beside these, and stay on this computer. */
const storedFolders = ['releases', 'shared-library', 'uploads'];
const PAGE = 500;

/**
 * For example, 1,572,864 bytes become "1.5 MiB".
 */
const mebibytes = (bytes: number) => `${(bytes / 2 ** 20).toFixed(1)} MiB`;

async function storedFile(folder: string, key: string): Promise<StoredFile | undefined> {
  const [top = '', ...inside] = key.split('/');
  // Refuses empty names, names of dots alone such as "..", and those with a backslash or a zero
  // character, so a key can't lead out of its folder. "uploads/a.png" passes;
  // "uploads/../service.db" doesn't.
  const isPlain = inside.every((name) => !/^\.*$|[\\\0]/.test(name));
  if (!storedFolders.includes(top) || !isPlain || key.endsWith('.part')) return;
  const found = await stat(join(folder, key)).catch(() => undefined);
  return found?.isFile() ? { key, size: found.size, etag: `${found.size}-${found.mtimeMs}` } : undefined;
}

/** In the order of their keys. */
async function storedFiles(folder: string): Promise<readonly StoredFile[]> {
  const files: StoredFile[] = [];
  // The folders are listed alphabetically and each one's keys are sorted, so the whole list is in
  // order. Paging relies on this: a new folder must go in its alphabetical place.
  for (const top of storedFolders) {
    const names = await readdir(join(folder, top), { recursive: true }).catch((problem: NodeJS.ErrnoException) => {
      // A folder that can't be read must not pass for an empty one.
      if (problem.code === 'ENOENT') return [];
      throw problem;
    });
    // Keys have forward slashes on each platform. The plain sort compares as the > of the paging
    // does; a sort by language would not match it.
    for (const key of names.map((name) => `${top}/${name.replaceAll(sep, '/')}`).sort()) {
      // Folders, unfinished .part files and files that have gone since the listing give undefined
      // and are left out.
      const file = await storedFile(folder, key);
      if (file) files.push(file);
    }
  }
  return files;
}

/** Hands the service's data to the administrator's page, piece by piece. The page encrypts them. */
export function recoveryRoutes(services: Services): Hono {
  const { folder, database, network } = services;

  async function copyOfDatabase(): Promise<Buffer> {
    // A random name keeps two backups at the same time apart, as VACUUM INTO won't write over a
    // filled file.
    const copy = join(folder, `${randomUUID()}.part`);
    try {
      database.prepare('VACUUM INTO ?').run(copy);
      // The await matters: without it, finally would remove the copy before it has been read.
      return await readFile(copy);
    } finally {
      await rm(copy, { force: true });
    }
  }

  async function slice({ key, offset, etag }: Fields): Promise<Buffer> {
    const file = await storedFile(folder, text(key));
    if (!file) throw new HttpRefusal(404, 'There is no such stored file.');
    // Compared before the offset, so a file that has shrunk is reported as changed rather than as
    // a wrong place.
    if (file.etag !== etag) throw new HttpRefusal(409, 'A stored file changed. Restart the backup.');
    // An offset equal to the size is outside too, so an empty file has no slice to ask for.
    if (typeof offset !== 'number' || !Number.isInteger(offset) || offset < 0 || offset >= file.size) {
      throw new HttpRefusal(400, 'That place is outside the file.');
    }
    const handle = await open(join(folder, file.key));
    const { buffer, bytesRead } = await handle
      .read(Buffer.alloc(SLICE_BYTES), 0, SLICE_BYTES, offset)
      .finally(() => handle.close());
    // The last slice is mostly shorter than the buffer; without the cut, zeros would be added to
    // the file.
    return buffer.subarray(0, bytesRead);
  }

  return new Hono()
    .get('/recovery', async (c) => {
      const files = await storedFiles(folder);
      // Pairs of a name and a value. Only whether a value is set goes into the answer, not the
      // value.
      const isSet = [
        ...connectablePlatformKeys.map((platform) => [
          connectablePlatforms[platform].name,
          settings.platforms[platform].clientSecret,
        ]),
        ['AI pictures', settings.aiKey],
        ['Relay for guests', settings.guestIceAddresses[0]],
        ['Own certificate', settings.httpsCertificate],
      ];
      return c.json<RecoveryOverview>({
        database: `SQLite, ${mebibytes((await stat(join(folder, 'service.db'))).size)}`,
        mediaStorage: `${files.length} ${files.length === 1 ? 'file' : 'files'}, ${mebibytes(files.reduce((sum, { size }) => sum + size, 0))}`,
        origin: network.isWhollyOpen ? network.origin : connection(c).ownAddress,
        configuration: isSet.map(([name = '', value]) => ({ name, configured: Boolean(value) })),
        warnings: [
          'Everything lies on this one computer, and nothing is backed up by itself.',
          ...(network.isWhollyOpen ? ['Anybody in this network can make an account.'] : []),
        ],
      });
    })
    .post('/recovery', atMost(1), async (c) => {
      const fields = await readWithPassword(c, services);
      switch (fields.action) {
        case 'database':
          return c.body(new Uint8Array(await copyOfDatabase()));
        case 'configuration':
          // Here the values themselves go out, secrets included, so the password must have been
          // read before this point.
          return c.json(settings);
        case 'assets': {
          const rest = (await storedFiles(folder)).filter(({ key }) => key > text(fields.cursor));
          // The cursor is the last key handed out, and the next page starts after it. With 1,200
          // files the pages hold 500, 500 and 200; the last has no cursor, nor has a page that
          // takes exactly the remaining 500.
          return c.json({ objects: rest.slice(0, PAGE), cursor: rest.length > PAGE ? rest[PAGE - 1]?.key : undefined });
        }
        case 'asset-part':
          return c.body(new Uint8Array(await slice(fields)));
        default:
          throw new HttpRefusal(400, 'Unknown backup action');
      }
    });
}
