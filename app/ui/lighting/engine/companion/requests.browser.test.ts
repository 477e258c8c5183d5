import { expect, test } from 'vitest';
import { askCompanion } from './requests.ts';

test('an answer that came while the page stood still counts', async () => {
  const caller = { pairing: { url: location.origin, token: 'a'.repeat(64) }, clientId: 'page' };
  const answer = askCompanion(caller, '/package.json');
  const end = performance.now() + 2500;
  while (performance.now() < end);
  await expect(answer).resolves.toHaveProperty('name');
});
