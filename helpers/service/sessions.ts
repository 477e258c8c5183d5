import type { Context } from 'hono';
import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import type { Database } from 'libsql';
import { hashToken, newToken } from './tokens.ts';

const DAY_MS = 86_400_000;
/** A church that meets once a month stays signed in. */
const UNUSED_DAYS = 90;
/** The longest that browsers keep a cookie. The session itself ends by the rule above. */
const COOKIE_DAYS = 400;

export type SessionCookie = 'corvellan-session' | 'corvellan-admin';

/** Who is signed in, by cookie. */
export class Sessions {
  readonly #database: Database;
  readonly #now: () => number;

  constructor(database: Database, now: () => number) {
    this.#database = database;
    this.#now = now;
  }

  start(c: Context, cookie: SessionCookie, account: string, device = ''): void {
    this.end(c, cookie);
    this.#database.prepare('DELETE FROM sessions WHERE expires_at <= ?').run(this.#now());
    const token = newToken();
    this.#database
      .prepare('INSERT INTO sessions (hash, account, device, expires_at) VALUES (?, ?, ?, ?)')
      .run(hashToken(token), account, device, this.#now() + UNUSED_DAYS * DAY_MS);
    setCookie(c, cookie, token, {
      httpOnly: true,
      sameSite: 'Lax',
      // A page names its origin whenever it signs in.
      secure: c.req.header('origin')?.startsWith('https:') ?? false,
      maxAge: COOKIE_DAYS * 86_400,
    });
  }

  /** The id of the account that the cookie stands for, while its session lasts. */
  account(c: Context, cookie: SessionCookie): string | undefined {
    const hash = cookieHash(c, cookie);
    const found = this.#database
      .prepare('SELECT account, expires_at FROM sessions WHERE hash = ? AND expires_at > ?')
      .get(hash, this.#now()) as { account: string; expires_at: number } | undefined;
    const renewed = this.#now() + UNUSED_DAYS * DAY_MS;
    if (found && found.expires_at < renewed - DAY_MS) {
      try {
        this.#database.prepare('UPDATE sessions SET expires_at = ? WHERE hash = ?').run(renewed, hash);
      } catch (problem) {
        // On a full disk the session goes on, and is renewed another day.
        console.error(problem);
      }
    }
    return found?.account;
  }

  /** Whoever runs a console in this browser: a customer, else the administrator. */
  anyAccount(c: Context): string | undefined {
    return this.account(c, 'corvellan-session') ?? this.account(c, 'corvellan-admin');
  }

  /** Tells one signed-in browser from another, also after its session has ended. */
  browser(c: Context): string {
    return `${cookieHash(c, 'corvellan-session')} ${cookieHash(c, 'corvellan-admin')}`;
  }

  end(c: Context, cookie: SessionCookie): void {
    this.#database.prepare('DELETE FROM sessions WHERE hash = ?').run(cookieHash(c, cookie));
    deleteCookie(c, cookie);
  }

  endAll(account: string): void {
    this.#database.prepare('DELETE FROM sessions WHERE account = ?').run(account);
  }
}

const cookieHash = (c: Context, cookie: SessionCookie) => hashToken(getCookie(c, cookie) ?? '');
