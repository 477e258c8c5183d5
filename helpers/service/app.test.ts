import { expect, test } from 'vitest';
import { CSP } from '../../app/origin/asset-router.ts';
import { offlineWorkerPath } from '../../app/shared/offline-worker.ts';
import type { Interference } from './interference.ts';
import { openService } from './testing/service.ts';

test('browsers get the interface under its content policy, outputs in a process of their own', async () => {
  const { browser } = await openService();
  for (const path of ['/', '/admin', '/?output=program&channel=output-aux']) {
    const page = await browser().fetch(path);
    expect(await page.text()).toBe('<title>Console</title>');
    expect(page.headers.get('Content-Security-Policy')).toBe(CSP);
    // Only the address with `output=` gets the isolating header; for the other two pages `get`
    // returns null.
    expect(page.headers.get('Cross-Origin-Opener-Policy')).toBe(path.includes('output=') ? 'same-origin' : null);
  }
  expect((await browser().fetch(offlineWorkerPath)).headers.get('Content-Type')).toContain('javascript');
  expect((await browser().fetch('/assets/..%2f..%2fdata/service.db')).status).toBe(404);
  expect((await browser().get('/api/settings')).body).toHaveProperty('version');
  expect((await browser().get('/api/nonsense')).status).toBe(404);
});

test.each([
  ['a foreign page', { 'Sec-Fetch-Site': 'cross-site' }],
  ['a page of another program of this computer', { 'Sec-Fetch-Site': 'same-site' }],
  ['a foreign page in a browser that says no more', { Origin: 'http://evil.example' }],
])('%s can’t act for whoever is signed in', async (_, headers) => {
  const { browser } = await openService();
  // Nobody is signed in, and the logout action itself asks for no session, so the 403 comes from
  // the headers alone.
  const refused = await browser().post('/api/customer-auth', { action: 'logout' }, headers);
  expect(refused.status).toBe(403);
});

test.each<[string, Interference, number | 'silent', string]>([
  ['a lost session', { answer: 401 }, 401, 'application/json'],
  ['a failure', { answer: 500 }, 500, 'application/json'],
  ['something that is no JSON', { answer: 'no-json' }, 200, 'text/html'],
  ['nothing at all', { answer: 'nothing' }, 'silent', ''],
  ['a late answer', { lateByMs: 300 }, 200, 'application/json'],
])('tests can have a route answer with %s', async (_, interference, status, type) => {
  const { browser } = await openService({
    // Only the accounts route is disturbed, which lets the last line show that the same service
    // still answers elsewhere.
    interfere: ({ url }) => (url.includes('/api/accounts') ? interference : undefined),
  });
  const started = performance.now();
  // A route that stays silent would hold the test up, so the request is given up after a second.
  // The rejection becomes undefined, which is read as `silent` below.
  const response = await browser()
    .fetch('/api/accounts', { signal: status === 'silent' ? AbortSignal.timeout(1000) : null })
    .catch(() => undefined);
  expect(response?.status ?? 'silent').toBe(status);
  expect(response?.headers.get('Content-Type') ?? '').toContain(type);
  // Leaves 5 ms for timers and clocks that disagree slightly: a delay of 300 ms has to measure
  // more than 295.
  if ('lateByMs' in interference) expect(performance.now() - started).toBeGreaterThan(interference.lateByMs - 5);
  expect((await browser().get('/api/settings')).status).toBe(200);
});
