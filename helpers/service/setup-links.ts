import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'libsql';
import { hashToken, newToken } from './tokens.ts';

const VALID_MS = 30 * 60_000;

type Owner = { readonly id: string; readonly email: string };

/**
 * Links to choose a first or forgotten password. Nobody sends mail here, so they are written to a file that only the
 * owner of this computer can read; whoever may have one gets it from there.
 */
export class SetupLinks {
  readonly file: string;
  readonly #database: Database;
  readonly #now: () => number;

  constructor(folder: string, database: Database, now: () => number) {
    this.file = join(folder, 'password-links.txt');
    this.#database = database;
    this.#now = now;
  }

  /** The administrator hands this one over: it stands in no file. */
  issue(account: Owner, origin: string): string {
    const token = newToken();
    this.#database.prepare('DELETE FROM setup_links WHERE expires_at <= ?').run(this.#now());
    this.#database
      .prepare('INSERT INTO setup_links (hash, account, expires_at) VALUES (?, ?, ?)')
      .run(hashToken(token), account.id, this.#now() + VALID_MS);
    return `${origin}/#setup=${token}&email=${encodeURIComponent(account.email)}`;
  }

  /** For somebody who has asked. The administrator sees that they have, until a link is used. */
  write(account: Owner, origin: string): void {
    const end = this.#now() + VALID_MS;
    const link = this.issue(account, origin);
    this.#database
      .prepare('UPDATE accounts SET setup_requested_at = ? WHERE id = ?')
      .run(new Date(this.#now()).toISOString(), account.id);
    const lines = [...this.#validLines(), `${new Date(end).toISOString()}  ${account.email}  ${link}`];
    const heading = 'Open a link in a browser to choose a new password. It works once, until the time before it.';
    writeFileSync(this.file, `${heading}\n\n${lines.join('\n')}\n`, { mode: 0o600 });
  }

  /** The account that a link was made for, while it can still be used. */
  account(token: string): string | undefined {
    const found = this.#database
      .prepare('SELECT account FROM setup_links WHERE hash = ? AND expires_at > ?')
      .get(hashToken(token), this.#now()) as { account: string } | undefined;
    return found?.account;
  }

  /** Ends the links of an account; false when it had none left. */
  end(account: string): boolean {
    return this.#database.prepare('DELETE FROM setup_links WHERE account = ?').run(account).changes > 0;
  }

  /** Each line begins with the time of its end. */
  #validLines(): string[] {
    const now = new Date(this.#now()).toISOString();
    try {
      return readFileSync(this.file, 'utf8')
        .split('\n')
        .filter((line) => /^\d/.test(line) && line.slice(0, now.length) > now);
    } catch {
      return [];
    }
  }
}
