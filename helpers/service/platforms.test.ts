import { expect, test } from 'vitest';
import { openDatabase } from './database.ts';
import { openService } from './testing/service.ts';

const ruth = { action: 'create', email: 'ruth@example.org', name: 'Ruth', password: 'Sunday-2026' };

test('a disconnect ends one account’s connection to one platform, for good', async () => {
  const { browser, data, restart } = await openService();
  const [console, other, stranger] = [browser(), browser(), browser()];
  await console.post('/api/accounts', ruth);
  await other.post('/api/accounts', { ...ruth, email: 'naomi@example.org', name: 'Naomi' });
  const database = openDatabase(data);
  for (const platform of ['youtube', 'tiktok']) {
    database.prepare('INSERT INTO platform_connections SELECT id, ?, name FROM accounts').run(platform);
  }
  database.close();

  expect((await stranger.get('/api/youtube/oauth/status')).status).toBe(401);
  expect((await stranger.post('/api/youtube/oauth/disconnect', {})).status).toBe(401);
  const status = await console.get('/api/youtube/oauth/status');
  expect(status.body).toEqual({ connected: true, channelTitle: 'Ruth' });
  expect(status.headers.get('Cache-Control')).toBe('no-store');

  expect((await console.post('/api/youtube/oauth/disconnect', {})).status).toBe(200);
  await restart();
  expect((await console.get('/api/youtube/oauth/status')).body).toEqual({ connected: false, missingConfig: true });
  expect((await console.get('/api/tiktok/oauth/status')).body).toEqual({ connected: true, accountName: 'Ruth' });
  expect((await other.get('/api/youtube/oauth/status')).body).toEqual({ connected: true, channelTitle: 'Naomi' });
  expect((await console.get('/api/twitch/oauth/status')).status).toBe(404);
});
