import { expect, test } from 'vitest';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import { openTestProduction } from '../../testing/production.ts';
import { outputs } from '../index.ts';
import { outputWindows } from './output-windows.ts';

test('an output that was open last Sunday is missed until it is opened, also by a page that is loaded anew', () => {
  const storage = createMemoryStore();
  const start = (open: readonly string[]) => {
    const { engines, close } = openTestProduction([outputs], { storage });
    const signal = engines.get(outputWindows).open;
    signal.set(open);
    const missed = () =>
      engines
        .get(troubles)
        .standing.get()
        .flatMap(({ sentence }) => / isn’t open/.exec(sentence)?.input.split(' isn’t')[0] ?? []);
    return { show: (keys: readonly string[]) => signal.set(keys), missed, close };
  };
  const lastSunday = start([]);
  lastSunday.show(['program', 'channel:output-aux']);
  expect(lastSunday.missed()).toEqual([]);
  lastSunday.close();

  start([]).close();
  const today = start([]);
  expect(today.missed()).toEqual(['Aux monitor output']);
  today.show(['program']);
  expect(today.missed()).toEqual(['Aux monitor output']);
  today.close();
  const reloaded = start(['program']);
  expect(reloaded.missed()).toEqual(['Aux monitor output']);
  reloaded.show(['program', 'channel:output-aux']);
  // By hand.
  reloaded.show(['channel:output-aux']);
  expect(reloaded.missed()).toEqual([]);
  reloaded.close();
  expect(start([]).missed()).toEqual(['Aux monitor output']);
});
