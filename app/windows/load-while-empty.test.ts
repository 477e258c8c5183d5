import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMemoryPlatform } from '../platform/memory.ts';
import { loadWhileEmpty } from './load-while-empty.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a console that stays empty is loaded again, though its first load never ends; one that is there stays', async () => {
  const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '' });
  const load = vi.spyOn(window, 'load').mockReturnValue(new Promise(() => {}));
  window.answer = () => load.mock.calls.length < 2;
  void loadWhileEmpty(window, 'https://console/');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(load.mock.calls).toEqual([['https://console/'], ['https://console/']]);
});

test('one that somebody loads anew at that moment keeps its address', async () => {
  const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '' });
  const load = vi.spyOn(window, 'load');
  window.answer = vi.fn(() => false).mockReturnValueOnce(true);
  void loadWhileEmpty(window, 'https://console/');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(load).not.toHaveBeenCalled();
});
