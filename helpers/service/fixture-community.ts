/*
 * Takes worksheets from signed-in accounts, holds them as pending rows, and lets a decision turn
 * each into approved or rejected. The hash of the worksheet is the key of its row, so the same
 * content is stored once, whoever sends it. The shared list and the review list are the same query
 * with another status. All state is in the `fixture_submissions` table.
 */
import { createHash } from 'node:crypto';
import { type Context, Hono } from 'hono';
import type { Database } from 'libsql';
import { type FixtureWorksheet, readFixtureWorksheet } from '../../app/shared/lighting/worksheet.ts';
import { atMost, HttpRefusal, readFields, text } from './requests.ts';
import type { Sessions } from './sessions.ts';

/** Anybody can make an account, so one limit alone would bound nothing. */
export const MOST_PENDING = { ofAccount: 10, inAll: 200 };

type Status = 'pending' | 'approved' | 'rejected';
type Submission = { readonly sha256: string; readonly worksheet: string; readonly note: string };

const repeated: Readonly<Record<Status, string>> = {
  pending: 'This exact worksheet is already waiting for review',
  approved: 'This exact worksheet is already in the community catalog',
  rejected: 'This exact worksheet was reviewed and not listed',
};

/** Worksheets that operators share. None is listed before the administrator has approved it, and never with its sender. */
export function fixtureCommunityRoutes({ database, sessions }: { database: Database; sessions: Sessions }): Hono {
  function signedIn(c: Context): string {
    const account = sessions.anyAccount(c);
    if (!account) throw new HttpRefusal(401, 'Sign in to use the community catalog.');
    return account;
  }

  // Rows come in the order of their rowid, oldest first. The query also fetches the account, and
  // picking the fields by name is what keeps it out of the answer.
  function itemsOf(status: Status) {
    const rows = database.prepare('SELECT * FROM fixture_submissions WHERE status = ? ORDER BY rowid').all(status);
    return (rows as Submission[]).map(({ sha256, note: reviewNote, worksheet: json }) => {
      const worksheet: FixtureWorksheet = JSON.parse(json);
      return { id: sha256, name: worksheet.name, footprint: worksheet.footprint, sha256, reviewNote, worksheet };
    });
  }

  // `TOTAL` adds 1 for each row of this account and gives 0 where `SUM` would give null, when
  // nothing is pending. With three pending rows, two of them from this account, `own` is 2 and
  // `everybodys` is 3.
  function refuseUnlessRoom(account: string): void {
    const { own, everybodys } = database
      .prepare(
        "SELECT TOTAL(account = ?) AS own, COUNT(*) AS everybodys FROM fixture_submissions WHERE status = 'pending'",
      )
      .get(account) as { own: number; everybodys: number };
    if (own >= MOST_PENDING.ofAccount) throw new HttpRefusal(429, `${own} of your worksheets still wait for review.`);
    if (everybodys >= MOST_PENDING.inAll)
      throw new HttpRefusal(429, 'Too many worksheets wait for review. Try again later.');
  }

  return new Hono()
    .get('/lighting/fixture-community', (c) => {
      signedIn(c);
      return c.json({ items: itemsOf('approved') });
    })
    .post('/lighting/fixture-community', atMost(1), async (c) => {
      const account = signedIn(c);
      // The hash covers the worksheet as it was read, not as it was sent, so extra fields can't
      // make a second entry of the same one.
      const worksheet = JSON.stringify(readFixtureWorksheet((await readFields(c)).worksheet));
      const sha256 = createHash('sha256').update(worksheet).digest('hex');
      const known = database.prepare('SELECT status FROM fixture_submissions WHERE sha256 = ?').get(sha256) as
        | { status: Status }
        | undefined;
      // Comes before the check for room, so an account with ten waiting can still learn what
      // became of a worksheet.
      if (known) return c.json({ status: known.status, message: repeated[known.status] });
      // From the lookup to the insert nothing is awaited. A pause here would let two requests pass
      // the same check, and exceed the limit or collide on the key.
      refuseUnlessRoom(account);
      database
        .prepare(
          "INSERT INTO fixture_submissions (sha256, account, worksheet, status, note) VALUES (?, ?, ?, 'pending', '')",
        )
        .run(sha256, account, worksheet);
      return c.json({ status: 'pending' });
    })
    .get('/admin/fixture-community', (c) => {
      return c.json({ items: itemsOf('pending') });
    })
    .post('/admin/fixture-community', atMost(1), async (c) => {
      const { id, decision, note } = await readFields(c);
      if (decision !== 'approve' && decision !== 'reject')
        throw new HttpRefusal(400, 'Approve or reject the submission.');
      // Measured before trimming: 500 characters followed by a space are refused.
      if (text(note).length > 500) throw new HttpRefusal(400, 'A review note has at most 500 characters.');
      const status: Status = decision === 'approve' ? 'approved' : 'rejected';
      // The condition on the status lets the first decision stand. A second one, or an unknown id,
      // changes no row and ends in the 404 below.
      const { changes } = database
        .prepare("UPDATE fixture_submissions SET status = ?, note = ? WHERE sha256 = ? AND status = 'pending'")
        .run(status, text(note).trim(), text(id));
      if (changes === 0) throw new HttpRefusal(404, 'That submission no longer waits for review.');
      return c.json({ status });
    });
}
