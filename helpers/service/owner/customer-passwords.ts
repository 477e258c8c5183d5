/*
 * Lists the accounts for the administrator, those that asked for a new password first, and issues
 * a link for setting one. A link is given only after the administrator's password, a confirmation
 * and a note have been accepted and the account found.
 */
import { Hono } from 'hono';
import type { Database } from 'libsql';
import { type AdminServices, readWithPassword } from '../admin.ts';
import type { Network } from '../network/network.ts';
import { atMost, connection, emailOf, HttpRefusal, text } from '../requests.ts';
import type { SetupLinks } from '../setup-links.ts';

type Services = AdminServices & {
  readonly database: Database;
  readonly setupLinks: SetupLinks;
  readonly network: Network;
  readonly now: () => number;
};

/** Lets somebody who has lost their password back in. How they were recognised is kept beside the account. */
export function customerPasswordRoutes(services: Services): Hono {
  const { database, setupLinks, network, now } = services;
  return new Hono()
    .get('/customer-auth', (c) => {
      const rows = database
        .prepare('SELECT email, setup_requested_at AS asked FROM accounts ORDER BY asked DESC, email')
        .all() as { email: string; asked: string }[];
      // No account is made without a password.
      return c.json({ accounts: rows.map(({ email, asked }) => ({ email, has_password: true, requested_at: asked })) });
    })
    .post('/customer-auth', atMost(1), async (c) => {
      const { email, verified, verificationNote } = await readWithPassword(c, services);
      const note = text(verificationNote).trim();
      // Only a real true confirms; the text "true" doesn't. The length is taken after trimming, so
      // spaces can't fill up a note.
      if (verified !== true || note.length < 10 || note.length > 500) {
        throw new HttpRefusal(400, 'Confirm the owner, and say how in 10 to 500 characters.');
      }
      const account = database.prepare('SELECT id, email FROM accounts WHERE email = ?').get(emailOf(email)) as
        | { id: string; email: string }
        | undefined;
      if (!account) throw new HttpRefusal(404, 'No account has this e-mail address.');
      // Stored before the link is issued: if this fails, no link exists without its note.
      database.prepare('INSERT INTO setup_notes VALUES (?, ?, ?)').run(account.id, new Date(now()).toISOString(), note);
      // The link must open where the customer sits. Only a wholly open network has an address for
      // other devices; otherwise the link holds on this computer, as the message says.
      const setupUrl = setupLinks.issue(account, network.isWhollyOpen ? network.origin : connection(c).ownAddress);
      const where = network.isWhollyOpen ? 'in this network' : 'on this computer only';
      return c.json({ setupUrl, message: `The link for ${account.email} works once, for 30 minutes, ${where}.` });
    });
}
