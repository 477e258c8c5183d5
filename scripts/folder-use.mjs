// Who installs packages and builds in this folder. The first command does, and others wait for it; while a program runs
// from here, nobody takes its files from under it.
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { posix } from 'node:path';
import { fileURLToPath } from 'node:url';

const PATIENCE_MS = 1000;

/**
 * @typedef {object} FolderUse
 * @property {boolean} isFirst Nobody else runs from here: packages and build may be changed.
 * @property {() => void} letOthersIn Everything is in place.
 */

/** @type {Promise<FolderUse> | undefined} */
let own;

/** This process's use of the project's folder, until it ends. */
export function enterFolder() {
  own ??= enter(addressOf(fileURLToPath(new URL('..', import.meta.url)), process.platform));
  return own;
}

/** Where the users of a folder meet. @param {string} folder @param {NodeJS.Platform} platform */
export function addressOf(folder, platform) {
  const name = `corvellan-build-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (platform === 'win32') return `\\\\.\\pipe\\${name}`;
  // Linux alone has sockets without a file.
  return platform === 'linux' ? `\0${name}` : posix.join(tmpdir(), name);
}

/** @param {string} address @returns {Promise<FolderUse>} */
export async function enter(address) {
  /** @type {Set<import('node:net').Socket>} */
  const visitors = new Set();
  let isReady = false;
  const server = createServer((visitor) => {
    visitors.add(visitor.on('error', () => {}).on('close', () => visitors.delete(visitor)));
    visitor.unref();
    if (isReady) visitor.write('ready');
  });
  const letOthersIn = () => {
    isReady = true;
    for (const visitor of visitors) visitor.write('ready');
  };

  /** Gives the one who holds the address, once everything is in place; nothing when this process holds it now. */
  async function meet() {
    for (;;) {
      if (await listen(server, address)) return void server.unref();
      const holder = await visit(address);
      if (holder) return holder;
    }
  }

  /** Whoever stays longest holds the address in the end. @param {import('node:net').Socket} holder */
  function follow(holder) {
    holder.unref().once('close', async () => {
      const next = await meet();
      if (next) follow(next);
    });
  }

  const holder = await meet();
  if (!holder) return { isFirst: true, letOthersIn };
  isReady = true;
  follow(holder);
  return { isFirst: false, letOthersIn };
}

/** @param {import('node:net').Server} server @param {string} address @returns {Promise<boolean>} */
const listen = (server, address) =>
  new Promise((resolve) => {
    // Where nobody can listen, nobody waits either.
    server.once('error', (error) => resolve(!('code' in error && error.code === 'EADDRINUSE')));
    server.listen(address, () => resolve(true));
  });

/** @param {string} address */
async function visit(address) {
  const holder = connect(address);
  const timer = setTimeout(() => console.log('Another command sets this folder up. Waiting for it ...'), PATIENCE_MS);
  // One that ends says nothing.
  const ended = once(holder, 'close').then(() => false);
  holder.on('error', () => {
    // A file that a killed holder left behind.
    if (address.startsWith('/')) rmSync(address, { force: true });
  });
  const isReady = await Promise.race([once(holder, 'data').then(() => true), ended]).catch(() => false);
  clearTimeout(timer);
  return isReady ? holder : undefined;
}
