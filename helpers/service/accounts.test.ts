/*
 * Exercises accounts, sessions and password links over the service’s HTTP routes. Each call of
 * `browser` gives a separate visitor with a session of its own, and `/api/customer-auth` tells by
 * 200 or 401 whether that visitor is signed in. Time passes by moving `clock.now`, so limits of
 * minutes or days are tested at their exact edge without waiting.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { settings } from '../../app/settings.ts';
import { openService } from './testing/service.ts';

const ruth = { action: 'create', email: 'ruth@example.org', name: 'Ruth', password: 'Sunday-2026' };
const signIn = { ...ruth, action: 'signin' };
const minutes = (count: number) => count * 60_000;

test('an account outlives a restart, and signs out and in again', async () => {
  const service = await openService();
  const browser = service.browser();
  expect((await browser.get('/api/accounts')).body).toEqual({ ok: true });

  const created = await browser.post('/api/accounts', ruth);
  expect(created.body).toMatchObject({ ok: true, account: { email: ruth.email, name: 'Ruth' } });
  await service.restart();
  const { body, headers } = await browser.get('/api/accounts');
  // Compared in full with the account from before the restart: both the account and the browser’s
  // session must have been kept on disk.
  expect(body).toEqual({ ok: true, account: created.body.account });
  expect(headers.get('Cache-Control')).toBe('no-store');

  await browser.post('/api/customer-auth', { action: 'logout' });
  expect((await browser.get('/api/customer-auth')).status).toBe(401);
  const again = await browser.post('/api/accounts', { ...signIn, email: ' Ruth@Example.ORG ' });
  expect(again.body.account).toEqual(created.body.account);
  expect((await browser.get('/api/customer-auth')).status).toBe(200);
});

test('only the owner of the computer can read what the service keeps', async () => {
  const { data, browser } = await openService();
  await browser().post('/api/accounts', ruth);
  // Asked for so that the file of password links exists when the folder is read.
  await browser().post('/api/customer-auth', { action: 'setup-request', email: ruth.email });
  const files = readdirSync(data);
  expect(files).toEqual(expect.arrayContaining(['service.db', 'password-links.txt', 'administrator-password.txt']));
  // The mask keeps the bits of group and others: 0o600 gives 0, while 0o644 would give 0o044 and
  // fail. It covers each file in the folder, not just the three named above.
  for (const file of files) expect(statSync(join(data, file)).mode & 0o077, file).toBe(0);
  // Read as latin1, each byte becomes one character, so a binary file can be searched for the
  // plain password.
  expect(readFileSync(join(data, 'service.db'), 'latin1')).not.toContain(ruth.password);
});

test('what it refuses, it refuses with a sentence, and signs nobody in', async () => {
  const { browser } = await openService();
  await browser().post('/api/accounts', ruth);
  // The invented token has the form of a real one, 64 hex digits, so its form can’t be what
  // refuses it. `constructor` is a name that plain objects inherit, so a bare lookup of actions by
  // name would find something.
  for (const [what, fields, status] of [
    ['a weak password', { ...ruth, email: 'new@example.org', password: 'sunday2026' }, 400],
    ['no e-mail address', { ...ruth, email: 'ruth' }, 400],
    ['an address that is taken', { ...ruth, email: 'RUTH@example.org' }, 409],
    ['the administrator’s address', { ...ruth, email: settings.administratorEmail }, 409],
    ['a wrong password', { ...signIn, password: 'Monday-2026' }, 401],
    ['an unknown account', { ...signIn, email: 'naomi@example.org' }, 401],
    ['an invented link', { ...ruth, action: 'set-password', token: 'f'.repeat(64) }, 400],
    ['an unknown action', { ...ruth, action: 'constructor' }, 400],
    ['no record', null, 400],
  ] as const) {
    // A new visitor for each case, so a session that one of them opened by mistake would show up
    // under its own name.
    const visitor = browser();
    const refused = await visitor.post('/api/accounts', fields);
    expect(refused, what).toMatchObject({ status, body: { ok: false, error: expect.stringMatching(/\w/) } });
    expect((await visitor.get('/api/customer-auth')).status, what).toBe(401);
  }
});

test('ten wrong passwords, even at once, lock that account out for a quarter of an hour', async () => {
  const { browser, clock } = await openService();
  await browser().post('/api/accounts', ruth);
  await browser().post('/api/accounts', { ...ruth, email: 'naomi@example.org' });
  const wrong = { ...signIn, password: 'Monday-2026' };
  const guesses = await Promise.all(Array.from({ length: 12 }, () => browser().post('/api/accounts', wrong)));
  // Ten of the twelve are let through to the password check and two are turned away. Guesses that
  // arrive together must therefore be counted before the slow check ends, not after it.
  expect(guesses.filter(({ status }) => status === 429)).toHaveLength(2);

  // Even the right password is refused during the lockout, while the next line shows that another
  // account isn’t affected.
  expect((await browser().post('/api/accounts', signIn)).status).toBe(429);
  expect((await browser().post('/api/accounts', { ...signIn, email: 'naomi@example.org' })).status).toBe(200);
  clock.now += minutes(15);
  expect((await browser().post('/api/accounts', signIn)).status).toBe(200);
  // Each guess is made slow on purpose.
}, 20_000);

test('a forgotten password is replaced once, by a link that stands in the owner’s file', async () => {
  const { data, browser, clock } = await openService();
  const thief = browser();
  await thief.post('/api/accounts', ruth);
  const request = async () => {
    const { body } = await browser().post('/api/customer-auth', {
      action: 'setup-request',
      email: ' RUTH@example.org',
    });
    expect(body.message).toContain(join(data, 'password-links.txt'));
    // Takes the first line that ends in a link, so the newest link must come first in the file.
    // Without a link, `new URL` throws and the test fails.
    const [link = ''] = readFileSync(join(data, 'password-links.txt'), 'utf8').match(/http\S+$/m) ?? [];
    return Object.fromEntries(new URLSearchParams(new URL(link).hash.slice(1)));
  };
  const choose = (token = '') => ({ ...ruth, action: 'set-password', token, password: 'Easter-2026' });

  const late = await request();
  // At exactly 30 minutes the link has already expired.
  clock.now += minutes(30);
  expect((await browser().post('/api/accounts', choose(late.setup))).status).toBe(400);

  const { setup, email } = await request();
  expect(setup).toMatch(/^[0-9a-f]{64}$/);
  expect(email).toBe(ruth.email);
  const owner = browser();
  expect((await owner.post('/api/accounts', choose(setup))).body).toMatchObject({ ok: true, account: { email } });
  expect((await owner.get('/api/customer-auth')).status).toBe(200);
  // Choosing a new password ends the sessions that were open before, so whoever knew the old one
  // is signed out.
  expect((await thief.get('/api/customer-auth')).status).toBe(401);
  // The link has been used up, and the old password no longer signs in either.
  expect((await browser().post('/api/accounts', choose(setup))).status).toBe(400);
  expect((await browser().post('/api/accounts', signIn)).status).toBe(401);
});

test('a session that is used lasts; an unused one ends after 90 days', async () => {
  const { browser, clock } = await openService();
  const booth = browser();
  await booth.post('/api/accounts', ruth);
  // Together 209 days, far more than 90, but no gap reaches 90: each request must start the period
  // anew. The 90 days without a request that follow end the session.
  for (const days of [60, 60, 89]) {
    clock.now += minutes(days * 24 * 60);
    expect((await booth.get('/api/customer-auth')).status).toBe(200);
  }
  clock.now += minutes(90 * 24 * 60);
  expect((await booth.get('/api/customer-auth')).status).toBe(401);
});
