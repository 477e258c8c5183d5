import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'libsql';
import type { ConnectablePlatform } from '../../../app/shared/connectable-platforms.ts';
import type { Connection } from './platform.ts';

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;

/** The accounts' connections. Their tokens are sealed by a key in a file of its own: a copy of the database opens no channel. */
export class Connections {
  readonly #database: Database;
  readonly #keyFile: string;

  constructor(database: Database, folder: string) {
    this.#database = database;
    this.#keyFile = join(folder, 'platforms.key');
  }

  /** One whose key was lost counts as never made. */
  find(account: string, platform: ConnectablePlatform): Connection | undefined {
    const found = this.#database
      .prepare('SELECT name, sealed FROM platform_connections WHERE account = ? AND platform = ?')
      .get(account, platform) as { name: string; sealed: string } | undefined;
    const key = found && this.#readKey();
    if (!found || !key) return undefined;
    try {
      const [nonce = '', tag = '', text = ''] = found.sealed.split('.');
      const opener = createDecipheriv(CIPHER, key, Buffer.from(nonce, 'hex')).setAuthTag(Buffer.from(tag, 'hex'));
      return { name: found.name, ...JSON.parse(opener.update(text, 'hex', 'utf8') + opener.final('utf8')) };
    } catch {
      return undefined;
    }
  }

  keep(account: string, platform: ConnectablePlatform, { name, ...secrets }: Connection): void {
    const nonce = randomBytes(12);
    const sealer = createCipheriv(CIPHER, this.#readKey() ?? this.#makeKey(), nonce);
    const text = sealer.update(JSON.stringify(secrets), 'utf8', 'hex') + sealer.final('hex');
    this.#database
      .prepare('INSERT OR REPLACE INTO platform_connections (account, platform, name, sealed) VALUES (?, ?, ?, ?)')
      .run(account, platform, name, [nonce.toString('hex'), sealer.getAuthTag().toString('hex'), text].join('.'));
  }

  forget(account: string, platform: ConnectablePlatform): void {
    this.#database
      .prepare('DELETE FROM platform_connections WHERE account = ? AND platform = ?')
      .run(account, platform);
  }

  #readKey(): Buffer | undefined {
    try {
      const key = readFileSync(this.#keyFile);
      return key.length === KEY_BYTES ? key : undefined;
    } catch {
      return undefined;
    }
  }

  #makeKey(): Buffer {
    const key = randomBytes(KEY_BYTES);
    writeFileSync(this.#keyFile, key, { mode: 0o600, flush: true });
    return key;
  }
}
