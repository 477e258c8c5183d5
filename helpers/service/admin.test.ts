/*
 * Walks one browser through the administrator's sign-in against a running service: signed out,
 * refused, signed in, signed out again. The steps build on each other through that browser's
 * session, so their order matters.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { settings } from '../../app/settings.ts';
import { openService } from './testing/service.ts';

const email = settings.administratorEmail;

test('the administrator signs in with the password from the owner’s file, and out again', async () => {
  const { data, browser } = await openService();
  // The service writes this file as it starts, with a line break at the end that is not part of
  // the password.
  const password = readFileSync(join(data, 'administrator-password.txt'), 'utf8').trim();
  const admin = browser();
  expect((await admin.get('/api/admin-auth')).body).toMatchObject({ authenticated: false });
  expect(await admin.post('/api/admin-auth', { email, password: '' })).toMatchObject({
    status: 401,
    body: { authenticated: false, error: expect.any(String) },
  });

  await admin.post('/api/admin-auth', { email, password });
  expect((await admin.get('/api/admin-auth')).body).toEqual({ authenticated: true, email });
  // The administrator is nobody's customer account.
  expect((await admin.get('/api/accounts')).body).toEqual({ ok: true });

  await admin.fetch('/api/admin-auth', { method: 'DELETE' });
  expect((await admin.get('/api/admin-auth')).body).toMatchObject({ authenticated: false });
});
