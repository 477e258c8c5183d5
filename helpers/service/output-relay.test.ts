/*
 * Checks who may write to the output relay and who may read from it. A signed-in console posts a
 * state under a relay id and code; receivers without an account fetch the latest one by a link
 * that carries both.
 */
import { expect, test } from 'vitest';
import { openService } from './testing/service.ts';

const ruth = { action: 'create', email: 'ruth@example.org', name: 'Ruth', password: 'Sunday-2026' };
const message = (title: string) => ({
  code: '123456',
  relayId: 'network-relay-1',
  state: { output: { cue: { title } }, outputChannels: [] },
});
const link = '/api/output-relay?relay=network-relay-1&code=123456';

test('receivers read Program without signing in, but only with the pair code', async () => {
  const { browser } = await openService();
  const [console, receiver] = [browser(), browser()];
  expect((await receiver.get(link)).status).toBe(404);
  await console.post('/api/accounts', ruth);
  await console.post('/api/output-relay', message('Amazing Grace'));
  await console.post('/api/output-relay', message('Doxology'));
  expect((await receiver.get(link)).body.state).toEqual(message('Doxology').state);
  // A wrong code gets the same 404 as an unknown relay.
  expect((await receiver.get(link.replace('123456', '123457'))).status).toBe(404);
});

test('nobody else writes on the screens; the console still does after its session has ended', async () => {
  const { browser, clock } = await openService();
  const [console, stranger] = [browser(), browser()];
  await console.post('/api/accounts', ruth);
  await console.post('/api/output-relay', message('Amazing Grace'));
  expect((await stranger.post('/api/output-relay', message('Nonsense'))).status).toBe(401);
  // An account gets the stranger past the first check, but the relay belongs to Ruth's account, so
  // the post still fails.
  await stranger.post('/api/accounts', { ...ruth, email: 'naomi@example.org' });
  expect((await stranger.post('/api/output-relay', message('Nonsense'))).status).toBe(401);

  // Four steps of five minutes make twenty, longer than a relay is kept without posts; each post
  // renews it.
  for (let minute = 0; minute < 20; minute += 5) {
    clock.now += 5 * 60_000;
    expect((await console.post('/api/output-relay', message('Doxology'))).status).toBe(200);
  }
  expect((await stranger.get(link)).body.state).toEqual(message('Doxology').state);
});
