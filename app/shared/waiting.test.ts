import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Alarm, poll, tryAgain, until, within } from './waiting.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('a look that finds nothing', () => {
  test.each([
    ['is the last after so many', { restMs: 100, tries: 3 }, 3, 200],
    ['is the last when the time is up', { restMs: 100, forMs: 250 }, 4, 300],
  ])('%s', async (_, patience, looks, tookMs) => {
    const [look, began] = [vi.fn(() => undefined), Date.now()];
    const found = until(patience, look);
    await vi.runAllTimersAsync();
    expect(await found).toBeUndefined();
    expect([look.mock.calls.length, Date.now() - began]).toEqual([looks, tookMs]);
  });
});

test.each([
  ['succeeds at last', ['busy', 'busy', 'done'], 'done'],
  ['keeps failing', ['busy', 'busy', 'busy', 'done'], 'busy'],
  ['fails for good', ['busy', 'gone', 'done'], 'gone'],
])('work that %s', async (_, outcomes, last) => {
  const left = [...outcomes];
  const work = async () => {
    const outcome = left.shift();
    if (outcome === 'done') return outcome;
    throw outcome;
  };
  const outcome = tryAgain({ restMs: 100, tries: 3 }, work, (problem) => problem === 'busy').catch(
    (problem) => problem,
  );
  await vi.runAllTimersAsync();
  expect(await outcome).toBe(last);
});

test('a poll asks at once, never twice at a time, and no more once it has ended', async () => {
  const ask = vi.fn(() => new Promise((resolve) => setTimeout(resolve, 2500)));
  const stop = poll(1000, ask);
  expect(ask).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(2900);
  expect(ask).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(100);
  expect(ask).toHaveBeenCalledTimes(2);
  stop();
  await vi.advanceTimersByTimeAsync(9000);
  expect(ask).toHaveBeenCalledTimes(2);
});

test('work that takes too long gives nothing, and no timer outlives work that was quick', async () => {
  const late = within(100, new Promise(() => {}));
  await vi.advanceTimersByTimeAsync(100);
  expect(await late).toBeUndefined();
  expect(await within(100, Promise.resolve('done'))).toBe('done');
  expect(vi.getTimerCount()).toBe(0);
});

test('an alarm that is set anew rings once, and may be set again as it rings', () => {
  const [alarm, heard] = [new Alarm(), vi.fn()];
  alarm.set(100, heard);
  vi.advanceTimersByTime(90);
  alarm.set(100, () => {
    heard();
    if (!alarm.isSet) alarm.set(50, heard);
  });
  vi.advanceTimersByTime(90);
  expect(heard).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10);
  expect([heard.mock.calls.length, alarm.isSet]).toEqual([1, true]);
  alarm.stop();
  vi.runAllTimers();
  expect(heard).toHaveBeenCalledOnce();
});
