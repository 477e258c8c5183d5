import { expect, test } from 'vitest';
import { openKeyValueStore } from './storage.ts';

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
