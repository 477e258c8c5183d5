/*
 * Serves the requests by which someone creates an account, signs in, chooses a new password, asks
 * for a setup link or signs out. The first three share one POST route: the chosen action checks
 * its fields and returns an account, and only then does the route start a session, so success
 * there also signs the browser in. Refusals are thrown as HttpRefusal and end the request. Rows
 * read from the database carry the password hash, which has to be stripped before an answer
 * leaves.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import type { Database } from 'libsql';
import { settings } from '../../app/settings.ts';
import { passwordPolicyMessage } from '../../app/shared/password-policy.ts';
import type { Attempts } from './attempts.ts';
import type { Network } from './network/network.ts';
import { hashPassword, isPassword } from './passwords.ts';
import { atMost, connection, emailOf, type Fields, HttpRefusal, readFields, text } from './requests.ts';
import type { Sessions } from './sessions.ts';
import type { SetupLinks } from './setup-links.ts';

type Account = { readonly id: string; readonly email: string; readonly name: string; readonly createdAt: string };
type Answer = { readonly account: Account; readonly message: string };

export type AccountServices = {
  readonly database: Database;
  readonly sessions: Sessions;
  readonly attempts: Attempts;
  readonly setupLinks: SetupLinks;
  readonly network: Network;
  readonly now: () => number;
};

/** Accounts, their passwords, and who is signed in to the workspace. */
export function accountRoutes({ database, sessions, attempts, setupLinks, network, now }: AccountServices): Hono {
  // The alias makes a row fit StoredAccount as it is; both lookups share this list, so they return
  // the same shape.
  const columns = 'id, email, name, password, created_at AS createdAt';
  const byId = database.prepare(`SELECT ${columns} FROM accounts WHERE id = ?`);
  const byEmail = database.prepare(`SELECT ${columns} FROM accounts WHERE email = ?`);
  const withId = (id = '') => byId.get(id) as StoredAccount | undefined;
  // The database ends a text at its first zero.
  const withEmail = (email: string) =>
    /\p{Cc}/u.test(email) ? undefined : (byEmail.get(email) as StoredAccount | undefined);

  async function create(fields: Fields, c: Context): Promise<Answer> {
    const email = emailOf(fields.email);
    // Asks for one @ with something on both sides and no blank or control character: `a@b` passes,
    // `a@b@c` does not. A length of 254 is still accepted, 255 is refused.
    if (!/^[^\s@\p{Cc}]+@[^\s@\p{Cc}]+$/u.test(email) || email.length > 254)
      throw new HttpRefusal(400, 'Enter a valid email address');
    const password = acceptablePassword(fields);
    // Everything that an account keeps is found by its e-mail address: the administrator's is taken from the start.
    if (email === emailOf(settings.administratorEmail) || withEmail(email)) throw addressTaken();
    const { device, isThisComputer } = connection(c);
    // Counted only once the fields are acceptable and the address is free, and not cleared on
    // success: another device gets ten creations, then a pause. This computer has no such limit.
    if (!isThisComputer) attempts.take(`create ${device}`);
    const account = {
      id: `account-${randomUUID()}`,
      email,
      name: text(fields.name).trim().slice(0, 120) || email,
      createdAt: new Date(now()).toISOString(),
    };
    // Other requests run while this waits, so the check for a taken address above may be outdated
    // by the time the row is written.
    const hash = await hashPassword(password);
    const { changes } = database
      .prepare(
        'INSERT INTO accounts (id, email, name, password, created_at) VALUES (?, ?, ?, ?, ?) ON CONFLICT DO NOTHING',
      )
      .run(account.id, email, account.name, hash, account.createdAt);
    // Of two simultaneous requests for one address, both can pass the first check. The insert that
    // meets the conflict changes no row, and its sender gets the same refusal as if the account
    // had been there all along.
    if (changes === 0) throw addressTaken();
    return { account, message: 'Account created' };
  }

  async function signIn(fields: Fields, c: Context): Promise<Answer> {
    const email = emailOf(fields.email);
    // The key joins asker and address, so failures against one account do not use up the tries for
    // another.
    const attempt = `sign-in ${connection(c).guesser} ${email}`;
    const account = withEmail(email);
    // Invented addresses would fill the memory. Whether one has an account is no secret: making one tells.
    if (account) attempts.take(attempt);
    if (!account || !(await isPassword(text(fields.password), account.password))) {
      throw new HttpRefusal(401, 'The e-mail address or the password is wrong.');
    }
    // Clears the count, so earlier typing mistakes do not add up towards the pause after a
    // successful sign-in.
    attempts.succeeded(attempt);
    return { account, message: 'Signed in' };
  }

  // The password is checked before the link is looked at, and the link ends only in the
  // transaction. A password that breaks the policy or a mistyped address therefore leaves the link
  // usable for another try.
  async function setPassword(fields: Fields): Promise<Answer> {
    const password = acceptablePassword(fields);
    const account = withId(setupLinks.account(text(fields.token)));
    if (!account) throw new HttpRefusal(400, 'This link was used already or has ended. Ask for a new one.');
    if (account.email !== emailOf(fields.email)) throw new HttpRefusal(400, 'This link is for another e-mail address.');
    // Hashing is asynchronous and the transaction function is not, so the hash has to be ready
    // before it begins.
    const hash = await hashPassword(password);
    database.transaction(() => {
      // Asked again because a second request with the same link may have finished during the
      // hashing. Throwing here rolls the transaction back, so the password that was saved first
      // stays.
      if (!setupLinks.end(account.id)) throw new HttpRefusal(400, 'This link was used already. Ask for a new one.');
      database.prepare("UPDATE accounts SET password = ?, setup_requested_at = '' WHERE id = ?").run(hash, account.id);
      // Whoever found out the old password may be signed in with it.
      sessions.endAll(account.id);
    })();
    return { account, message: 'Password saved' };
  }

  function requestSetup(fields: Fields, c: Context): string {
    const { device, isThisComputer, ownAddress } = connection(c);
    const account = withEmail(emailOf(fields.email));
    if (!account) throw new HttpRefusal(404, 'No account has this e-mail address.');
    // Nothing clears this count: after ten links for one account a device has to wait, even though
    // each request succeeded.
    attempts.take(`setup ${device} ${account.email}`);
    setupLinks.write(account, network.isWhollyOpen ? network.origin : ownAddress);
    const place = isThisComputer ? setupLinks.file : 'a file that only the owner of the Corvellan computer can read';
    return `Nothing is mailed: the link to choose a new password stands in ${place}. It works once, for 30 minutes.`;
  }

  const actions = { create, signin: signIn, 'set-password': setPassword };

  return new Hono()
    .get('/accounts', (c) => {
      const account = withId(sessions.account(c, 'corvellan-session'));
      // Without a session `account` is undefined, which JSON leaves out: the body is then `{ ok:
      // true }` with status 200, not an error.
      return c.json({ ok: true, account: account && shown(account) });
    })
    .post('/accounts', atMost(1), async (c) => {
      const fields = await readFields(c);
      const action = text(fields.action);
      if (!isKeyOf(actions, action)) throw new HttpRefusal(400, 'Unknown account action');
      const { account, message } = await actions[action](fields, c);
      // Must follow the action: setting a password ends all sessions of the account, and one
      // started earlier would end with them.
      sessions.start(c, 'corvellan-session', account.id, text(fields.deviceName).trim().slice(0, 80));
      return c.json({ ok: true, account: shown(account), message });
    })
    .get('/customer-auth', (c) => {
      if (!sessions.account(c, 'corvellan-session')) throw new HttpRefusal(401, 'Signed out');
      return c.json({ ok: true });
    })
    .post('/customer-auth', atMost(1), async (c) => {
      const fields = await readFields(c);
      // Answers without starting a session, since knowing an address proves nothing about who
      // asks.
      if (fields.action === 'setup-request') return c.json({ ok: true, message: requestSetup(fields, c) });
      if (fields.action !== 'logout') throw new HttpRefusal(400, 'Unknown sign-in action');
      sessions.end(c, 'corvellan-session');
      return c.json({ ok: true });
    });
}

type StoredAccount = Account & { readonly password: string };

/**
 * Copies field by field because a StoredAccount also passes as an Account: returning the argument
 * itself would send the password hash to the browser.
 */
const shown = ({ id, email, name, createdAt }: Account): Account => ({ id, email, name, createdAt });

/**
 * Looks at own keys only, so an action called `constructor` is refused instead of reaching what
 * objects inherit.
 */
const isKeyOf = <T extends object>(record: T, key: PropertyKey): key is keyof T => Object.hasOwn(record, key);

function acceptablePassword({ password }: Fields): string {
  const problem = passwordPolicyMessage(password);
  if (problem) throw new HttpRefusal(400, problem);
  return text(password);
}

/** The form then offers a setup link, for the person who forgot this account. */
const addressTaken = () =>
  new HttpRefusal(409, 'This e-mail address has an account already. Sign in.', { requiresPasswordSetup: true });
