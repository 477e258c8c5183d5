/*
 * Plays several starts of the console per case against one store, so each start finds the ids that
 * the earlier ones left there, and the order of the starts matters.
 */
import { expect, test } from 'vitest';
import { lastingIds } from './lasting-ids.ts';
import { createMemoryStore } from './memory-storage.ts';

/** Each start: what is plugged in as "id name", and by which ids it goes. */
test.each<[string, ...(readonly [plugged: readonly string[], ids: readonly string[]])[]]>([
  ['in another socket', [['left Pads'], ['left']], [['right Pads'], ['left']], [['left Pads'], ['left']]],
  [
    'counted in another order',
    [
      ['0 Webcam', '1 Stick'],
      ['0', '1'],
    ],
    [
      ['0 Stick', '1 Webcam'],
      ['1', '0'],
    ],
  ],
  ['in the place of another', [['0 Stick'], ['0']], [['0 Webcam'], ['0 Webcam']], [['1 Stick'], ['0']]],
  [
    'beside its twin',
    [['left Pads'], ['left']],
    [
      ['left Pads', 'right Pads'],
      ['left', 'right'],
    ],
    [['right Pads'], ['right']],
    [['hub Pads'], ['hub']],
  ],
])('a device %s', (_, ...starts) => {
  // Content that is no record must count as no known devices.
  const store = createMemoryStore({ devices: 'damaged' });
  for (const [plugged, ids] of starts) {
    // With Stick known as 0, a Webcam that now reports 0 becomes `0 Webcam`, and Stick at 1 gets 0
    // back.
    const devices = plugged.map((one) => one.split(' ')).map(([id = '', name = '']) => ({ id, name }));
    expect(lastingIds(store, 'devices', devices)).toEqual(ids);
  }
});
