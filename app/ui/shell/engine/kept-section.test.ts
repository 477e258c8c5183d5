/*
 * Opens whole productions on a memory store and checks that a kept section survives a recall, a
 * new start, damaged content and failing writes. A second `open` on the same storage stands for
 * the next start.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { initialState } from '../../initial-state.ts';
import { keepSection } from './kept-section.ts';
import { createMemoryStore } from './memory-storage.ts';
import { currentMoment } from './moment.ts';
import { openProduction } from './production.ts';
import { snapshotRegistry } from './snapshot-registry.ts';
import type { KeyValueStore } from './storage.ts';

const account = { id: 'account-1', email: 'ruth@church.test', name: 'Ruth', createdAt: '' };
/**
 * Must match the key that `keepSection` builds from its prefix, the section's key and the
 * account's email.
 */
const KEY = `corvellan-kept-section-v1:lighting:${account.email}`;
const keys = ['workspace', 'lighting', 'lighting-playback', 'smart-lighting', 'screens', 'guests', 'audio-output'];

function open(storage: KeyValueStore) {
  const refused = vi.fn();
  const { engines, close } = openProduction({
    account,
    initial: initialState(currentMoment()),
    areas: keys.map((key) => ({ name: key, start: keepSection({ key, empty: () => ({ show: 'empty' }) }) })),
    services: { storage, fetch, bridge: undefined },
    refused,
  });
  onTestFinished(close);
  const registry = engines.get(snapshotRegistry);
  const capture = () => registry.capture(account.email, 'Now');
  // All other sections are recalled as they are now, so only lighting changes.
  const recall = (lighting: object) =>
    registry.recall({ ...capture(), sections: { ...capture().sections, lighting } }, account.email);
  return { lighting: () => capture().sections.lighting, recall, refused };
}

test('what a file brought goes into the next one, also after a new start', async () => {
  const storage = createMemoryStore();
  await open(storage).recall({ show: 'Easter' });
  expect(open(storage).lighting()).toEqual({ show: 'Easter' });
});

test('a section that can’t be read is set aside, and refuses no project', () => {
  // A bare string is no record, so the default check turns it down and the section starts from
  // `empty()`.
  const storage = createMemoryStore({ [KEY]: 'garbage' });
  expect(open(storage).lighting()).toEqual({ show: 'empty' });
  expect(storage.get(`${KEY}:corrupt`)).toBe('garbage');
});

test('a full disk is told, and stops no recall', async () => {
  const storage = createMemoryStore();
  // Recall still resolves, because `restore` keeps the section in memory first and doesn't wait
  // for the write. The failure shows up only in `refused`.
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('Quota exceeded'));
  const { lighting, recall, refused } = open(storage);
  await recall({ show: 'Easter' });
  expect(lighting()).toEqual({ show: 'Easter' });
  expect(refused).toHaveBeenCalledOnce();
});
