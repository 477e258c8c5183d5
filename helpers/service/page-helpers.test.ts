/*
 * Checks who learns a helper's address from the service. A real listener plays the encoder on a
 * free port, and the service is told to look there. The same question then comes from a browser
 * before and after signing in, from the console, and from another computer.
 */
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { freePort } from '../../app/keeper/free-port.ts';
import { proofOf } from '../../app/runtime/secret.ts';
import { consoleOnly, listenOnLoopback } from '../loopback.ts';
import { openService } from './testing/service.ts';

const newAccount = (email: string) => ({ action: 'create', email, password: 'Sunday-2026' });

test('a signed-in browser of this computer finds the encoder of its own data folder; nobody else does', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'secret-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // As a computer leaves it that loses its power.
  writeFileSync(join(folder, 'secret'), '');
  // `proofOf` has to accept the empty file. The mode is looked at afterwards and must give access
  // to the owner alone.
  const [prove, port] = [proofOf(folder), await freePort()];
  expect(statSync(join(folder, 'secret')).mode & 0o777).toBe(0o600);
  // Proves itself by a second call on the same folder, so both calls have to arrive at the same
  // secret.
  const encoder = await listenOnLoopback('encoder', port, proofOf(folder), consoleOnly);
  onTestFinished(() => void encoder.close());

  // Both helpers are looked for on one port, though an encoder listens there.
  const { browser, console } = await openService({ helpers: { prove, ports: { encoder: port, lighting: port } } });
  const [booth, laptop] = [browser(), browser('10.0.0.2')];
  // The order matters: no account is signed in yet, so this is refused, while the console gets its
  // answer without one.
  expect((await booth.get('/api/helpers/encoder')).status).toBe(401);
  // Somebody has chosen a new password in the middle of a service.
  expect((await console().get('/api/helpers/encoder')).body).toMatchObject({ door: {} });
  await booth.post('/api/accounts', newAccount('ruth@example.org'));
  const address = `http://127.0.0.1:${port}`;
  expect((await booth.get('/api/helpers/encoder')).body).toMatchObject({ door: { address } });
  // Something answers on that port, but it isn't the lighting, so no door may be given.
  expect((await booth.get('/api/helpers/lighting')).body).toEqual({});
  await laptop.post('/api/accounts', newAccount('naomi@example.org'));
  // Signed in, so not 401: this browser is refused because it comes from another computer.
  expect((await laptop.get('/api/helpers/encoder')).status).toBe(403);
});
