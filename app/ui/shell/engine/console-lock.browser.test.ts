import { expect, test } from 'vitest';
import { ConsoleLock } from './console-lock.ts';

test('one window has control, and gives it up when another one asks', async () => {
  const first = new ConsoleLock(() => first.giveUp());
  const second = new ConsoleLock(() => {});
  new ConsoleLock(() => {}).close();
  expect(await first.take()).toBe(true);
  expect(await second.take(50)).toBe(false);
  expect(await second.takeOver()).toBe(true);
  expect(await first.take(50)).toBe(false);
  second.close();
  expect(await first.take()).toBe(true);
  first.close();
});
