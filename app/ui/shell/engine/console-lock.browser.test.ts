import { expect, test } from 'vitest';
import { ConsoleLock } from './console-lock.ts';

/** A busy computer may take longer to give a free lock than a page waits for one. */
const PATIENCE_MS = 20_000;

test('one window has control, and gives it up when another one asks', async () => {
  const first = new ConsoleLock(() => first.giveUp());
  const second = new ConsoleLock(() => {});
  new ConsoleLock(() => {}).close();
  expect(await first.take(PATIENCE_MS)).toBe(true);
  expect(await second.takeAtStart()).toBe(false);
  expect(await second.takeOver()).toBe(true);
  expect(await first.take(50)).toBe(false);
  second.close();
  expect(await first.take(PATIENCE_MS)).toBe(true);
  first.close();
});

test('a page waits for the lock of its former self, which answers nothing', async () => {
  const talk = new BroadcastChannel('corvellan-console-v1');
  void navigator.locks.request(talk.name, () => new Promise((gone) => talk.addEventListener('message', gone)));
  const reloaded = new ConsoleLock(() => {});
  expect(await reloaded.takeAtStart()).toBe(true);
  reloaded.close();
  talk.close();
});
