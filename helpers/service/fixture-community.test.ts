/*
 * Runs the sharing of fixture worksheets over HTTP against a service opened for the test. One test
 * follows worksheets from sending through the decision to the shared list, the other meets the
 * refusals. Both take their browsers from `open`, which has two accounts and the administrator
 * signed in.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { settings } from '../../app/settings.ts';
import { dimmerNamed } from '../../app/shared/lighting/testing/worksheets.ts';
import { asRecord } from '../../app/shared/record.ts';
import { MOST_PENDING } from './fixture-community.ts';
import { openService } from './testing/service.ts';

const [COMMUNITY, REVIEW] = ['/api/lighting/fixture-community', '/api/admin/fixture-community'];

/**
 * The administrator's password is read from the service's data folder, so the service must be open
 * before that sign-in.
 */
async function open() {
  const service = await openService();
  const [ruth, noah, admin] = [service.browser(), service.browser(), service.browser()];
  for (const browser of [ruth, noah]) {
    await browser.post('/api/accounts', {
      action: 'create',
      email: `${randomUUID()}@example.org`,
      password: 'Sunday-2026',
    });
  }
  const password = readFileSync(join(service.data, 'administrator-password.txt'), 'utf8').trim();
  await admin.post('/api/admin-auth', { email: settings.administratorEmail, password });
  return { ...service, ruth, noah, admin };
}

test('a worksheet is listed for everybody once the administrator has approved it', async () => {
  const { ruth, noah, admin, browser, restart } = await open();
  const worksheet = dimmerNamed('Par');
  // The second differs from the first only by a foreign field, which reading drops. Both come to
  // one hash, so three posts leave two rows to review.
  for (const one of [worksheet, { ...worksheet, foreign: 1 }, dimmerNamed('Spam')]) {
    expect((await ruth.post(COMMUNITY, { worksheet: one })).body.status).toBe('pending');
  }
  expect((await noah.get(COMMUNITY)).body.items).toEqual([]);
  const [par, spam, ...more] = Object.values(asRecord((await admin.get(REVIEW)).body.items)).map(
    (item) => asRecord(item).id,
  );
  expect(more).toEqual([]);

  const approval = { id: par, decision: 'approve', note: 'Matches the manual' };
  const unwelcome = [
    ruth.get(REVIEW),
    ruth.post(REVIEW, approval),
    browser().get(COMMUNITY),
    browser().post(COMMUNITY, { worksheet }),
  ];
  expect((await Promise.all(unwelcome)).map(({ status }) => status)).toEqual([401, 401, 401, 401]);
  await admin.post(REVIEW, approval);
  await admin.post(REVIEW, { id: spam, decision: 'reject', note: '' });
  // A decision is final: the row is no longer pending, so the update finds nothing to change.
  expect((await admin.post(REVIEW, { id: spam, decision: 'approve' })).status).toBe(404);
  // What was approved must come from the database, not from memory.
  await restart();
  expect((await noah.get(COMMUNITY)).body.items).toEqual([
    { id: par, name: 'Par', footprint: 1, sha256: par, reviewNote: approval.note, worksheet },
  ]);
});

test('what is no worksheet is refused, and so is one more than an account may have waiting', async () => {
  const { ruth, noah } = await open();
  expect(await ruth.post(COMMUNITY, {})).toMatchObject({ status: 400, body: { error: 'Invalid fixture worksheet' } });
  // Each name differs, because a repeated worksheet would be answered without taking up room.
  for (let count = 0; count < MOST_PENDING.ofAccount; count++)
    await ruth.post(COMMUNITY, { worksheet: dimmerNamed(`${count}`) });
  const oneMore = { worksheet: dimmerNamed('One more') };
  // The same worksheet passes for the second account: the refused attempt stored nothing, and the
  // limit of ten counts per sender.
  expect([(await ruth.post(COMMUNITY, oneMore)).status, (await noah.post(COMMUNITY, oneMore)).status]).toEqual([
    429, 200,
  ]);
});
