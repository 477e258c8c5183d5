import { randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import { settings } from '../../app/settings.ts';
import type { Attempts } from './attempts.ts';
import { atMost, connection, emailOf, type Fields, HttpRefusal, readFields, text } from './requests.ts';
import type { Sessions } from './sessions.ts';
import { hashToken } from './tokens.ts';

const ADMINISTRATOR = 'admin-account';

export type AdminServices = { readonly folder: string; readonly sessions: Sessions; readonly attempts: Attempts };

/** The administrator's sign-in. The password stands in a file for the owner of this computer, who may change it there. */
export function adminRoutes({ folder, sessions, attempts }: AdminServices): Hono {
  const file = passwordFile(folder);
  readOrMakePassword(file);
  const email = settings.administratorEmail;

  return new Hono()
    .get('/admin-auth', (c) => {
      return c.json({ authenticated: sessions.account(c, 'corvellan-admin') === ADMINISTRATOR, email });
    })
    .post('/admin-auth', atMost(1), async (c) => {
      const fields = await readFields(c);
      const { guesser, isThisComputer } = connection(c);
      const attempt = `administrator ${guesser}`;
      attempts.take(attempt);
      const right = isSame(text(fields.password), readOrMakePassword(file));
      if (!right || emailOf(fields.email) !== emailOf(email)) {
        const help = isThisComputer ? ` Sign in as ${email}, with the password in ${file}.` : '';
        throw new HttpRefusal(401, `The e-mail address or the password is wrong.${help}`, { authenticated: false });
      }
      attempts.succeeded(attempt);
      sessions.start(c, 'corvellan-admin', ADMINISTRATOR);
      return c.json({ authenticated: true, email });
    })
    .delete('/admin-auth', (c) => {
      sessions.end(c, 'corvellan-admin');
      return c.json({ authenticated: false, email });
    });
}

const passwordFile = (folder: string) => join(folder, 'administrator-password.txt');

/** Stands before every route under `/api/admin/`. */
export const administratorOnly =
  (sessions: Sessions): MiddlewareHandler =>
  async (c, next) => {
    if (sessions.account(c, 'corvellan-admin') !== ADMINISTRATOR)
      throw new HttpRefusal(401, 'Sign in as the administrator.');
    await next();
  };

/** The fields of a request that a session alone must not be enough for: it has to bring the password too. */
export async function readWithPassword(c: Context, { folder, attempts }: AdminServices): Promise<Fields> {
  const fields = await readFields(c);
  const attempt = `administrator ${connection(c).guesser}`;
  attempts.take(attempt);
  if (!isSame(text(fields.password), readOrMakePassword(passwordFile(folder)))) {
    throw new HttpRefusal(403, 'The administrator password is wrong.');
  }
  attempts.succeeded(attempt);
  return fields;
}

/** An emptied or deleted file gets a new password. */
function readOrMakePassword(file: string): string {
  const written = existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
  if (written) return written;
  const password = randomBytes(15).toString('base64url');
  writeFileSync(file, `${password}\n`, { mode: 0o600 });
  return password;
}

/** Takes the same time wherever two passwords differ. */
const isSame = (a: string, b: string) => timingSafeEqual(Buffer.from(hashToken(a)), Buffer.from(hashToken(b)));
