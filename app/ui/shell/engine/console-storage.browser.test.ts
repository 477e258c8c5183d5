import { deleteDB } from 'idb';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openConsoleStorage } from './console-storage.ts';
import { STORE_NAME } from './storage.ts';

test('a restored backup whose first start breaks off halfway is taken in by the next, and later work stays', async () => {
  const restored = { songs: ['Amazing Grace'], lights: '{"scenes":[]}', mixer: { fader: 1 } };
  const host = { makeRoom: async () => {}, restoredWorkspace: async () => restored };
  await deleteDB(STORE_NAME);
  onTestFinished(() => deleteDB(STORE_NAME));
  onTestFinished(() => void vi.restoreAllMocks());
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const start = async () => {
    const store = await openConsoleStorage(host, () => {});
    onTestFinished(() => store.close());
    return store;
  };
  const found = async () => {
    const store = await start();
    return Object.fromEntries(store.keys().map((key) => [key, store.get(key)]));
  };

  const { put } = IDBObjectStore.prototype;
  const page = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    value,
    key,
  ) {
    if (key === 'lights') throw new Error('The page has ended');
    return put.call(this, value, key);
  });
  await start();
  page.mockRestore();
  expect(await found()).toEqual(restored);
  await (await start()).set('songs', []);
  expect(await found()).toEqual({ ...restored, songs: [] });
});
