/*
 * Sends requests straight to the apps of both helpers, with no port opened, and checks who is let
 * in and what a page may read of the answer. Each case starts from the headers of an accepted
 * console and changes what it is about. Both apps share one run, so one key and one seal hold for
 * both.
 */
import { expect, test } from 'vitest';
import { settings } from '../app/settings.ts';
import { SEAL_HEADER } from '../app/shared/helper-door.ts';
import { REFUSAL_HEADER } from '../app/shared/refusal.ts';
import { encoderApp } from './encoder/app.ts';
import { recordingFinisher } from './encoder/finish-recording.ts';
import { Outputs } from './encoder/outputs.ts';
import { companionApp } from './lighting-companion/app.ts';
import { Companion } from './lighting-companion/companion.ts';
import { newRun } from './loopback.ts';

const companion = new Companion({ folder: 'nowhere', oscPort: 0, serial: undefined, simulation: true });

/**
 * The hosts that are accepted carry this port, so the Host headers below must name it too.
 */
const run = newRun('lighting', 7000, String);

const fromConsole = {
  Host: '127.0.0.1:7000',
  Origin: settings.serviceOrigin,
  Authorization: `Bearer ${run.key}`,
  'X-Corvellan-Discovery': '1',
};

const doors = [
  {
    app: encoderApp(
      run,
      new Outputs({ ffmpeg: 'none', trustedCertificates: '', idleMs: 0, flushMs: 0, callMs: 0 }),
      recordingFinisher('none', 'nowhere'),
    ),
    path: '/health',
  },
  { app: companionApp(run, companion), path: '/discovery' },
];

// A wrong Host or Origin is refused with 403 before the key is looked at; a missing key gives 401
// to a caller whose origin was accepted.
test.each([
  ['the console', {}, 200],
  ['the console in a browser', { Host: 'localhost:7000', Origin: `http://127.0.0.1:${settings.servicePort}` }, 200],
  ['the console of a service whose port was taken', { Origin: `http://127.0.0.1:${settings.servicePort + 10}` }, 200],
  ['another site', { Origin: 'https://example.org' }, 403],
  ['another program’s page on this computer', { Origin: 'http://127.0.0.1:8080' }, 403],
  ['a page that names no origin', { Origin: '' }, 403],
  ['a name that was pointed at this computer', { Host: 'example.org:7000' }, 403],
  ['a program of another user, which says that it is the console', { Authorization: '' }, 401],
])('both helpers, asked by %s', async (_, change, status) => {
  const headers = { ...fromConsole, ...change };
  for (const { app, path } of doors) {
    const response = await app.request(path, { headers });
    expect(response.status).toBe(status);
    // The 403 is answered ahead of `cors`, so it names no origin. The 401 comes after it, so the
    // console’s page can read that refusal.
    expect(response.headers.get('Access-Control-Allow-Origin')).toBe(status === 403 ? null : headers.Origin);
    expect(response.headers.get(SEAL_HEADER)).toBe(status === 200 ? run.seal : null);
  }
});

test('the companion hands its token only to a discovery', async () => {
  const response = await companionApp(run, companion).request('/discovery', {
    headers: { ...fromConsole, 'X-Corvellan-Discovery': '' },
  });
  expect(await response.text()).not.toContain('token');
});

// A page of another origin can read such a header only if the answer exposes it, so setting it
// isn’t enough.
test('the console’s page may read what kind of refusal it got', async () => {
  const { headers } = await companionApp(run, companion).request('/status', {
    headers: { ...fromConsole, Authorization: '' },
  });
  expect(headers.get(REFUSAL_HEADER)).toBe('console-unpaired');
  expect(headers.get('Access-Control-Expose-Headers')).toContain(REFUSAL_HEADER);
});
