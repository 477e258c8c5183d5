import { type IDBPDatabase, openDB } from 'idb';
import { expect, test } from 'vitest';
import { openKeyValueStore, STORE_NAME } from './storage.ts';

test('another window hears a change, and a later one reads it', async () => {
  const operator = await openKeyValueStore();
  const projector = await openKeyValueStore(['program']);
  const heard = new Promise((resolve) => projector.onChange((key, value) => resolve([key, value])));

  await operator.set('other', 1);
  await operator.set('program', { cue: 'Amazing Grace' });

  expect(await heard).toEqual(['program', { cue: 'Amazing Grace' }]);
  expect(projector.get('program')).toEqual({ cue: 'Amazing Grace' });
  operator.close();
  projector.close();

  const later = await openKeyValueStore();
  expect(later.get('program')).toEqual({ cue: 'Amazing Grace' });
  expect(later.get('other')).toBe(1);
  later.close();
});

test('a table is written once, comes back whole, and goes when nothing names it', async () => {
  const lut = { strength: 1, values: Array.from({ length: 3000 }, (_, at) => at / 7) };
  const onDisk = async (name: string, read: (database: IDBPDatabase) => Promise<unknown>) => {
    const database = await openDB(name);
    return JSON.stringify(await read(database).finally(() => database.close()));
  };
  const tables = () => onDisk('corvellan-tables-v1', (database) => database.count('tables'));
  const operator = await openKeyValueStore();
  await operator.set('look', { lut });
  await operator.set('look', { preview: { ...lut, strength: 0.5 }, program: [lut] });
  expect((await onDisk(STORE_NAME, (database) => database.get('values', 'look'))).length).toBeLessThan(400);

  const later = await openKeyValueStore();
  expect(later.get('look')).toEqual({ preview: { ...lut, strength: 0.5 }, program: [lut] });
  expect(await tables()).toBe('1');
  await later.delete('look');
  (await openKeyValueStore()).close();
  expect(await tables()).toBe('0');
  // Undo brings it back in a window that still holds it.
  await operator.set('look', { lut });
  expect(await tables()).toBe('1');
  await operator.delete('look');
  operator.close();
  later.close();
});
