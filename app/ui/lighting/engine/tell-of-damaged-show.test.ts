import { expect, test } from 'vitest';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import { openTestProduction } from '../../testing/production.ts';
import { consoleStorageKey } from '../model/storage-keys.ts';
import { lightingConsole } from './lighting-console.ts';
import { tellOfDamagedShow } from './tell-of-damaged-show.ts';

test('a stored show that can’t be read is told of until another one has taken its place', async () => {
  const account = { id: 'ruth', email: 'ruth@church.test', name: 'Ruth', createdAt: '' };
  const storage = createMemoryStore({ [consoleStorageKey(account.email)]: '{"version":' });
  const { engines } = openTestProduction([{ name: 'lights', start: tellOfDamagedShow }], { storage }, account);
  const { standing } = engines.get(troubles);
  expect(standing.get()).toMatchObject([{ tone: 'error', place: { workspace: 'lighting' } }]);
  await engines.get(lightingConsole).startNewShow();
  expect(standing.get()).toEqual([]);
});
