import { expect, onTestFinished, test, vi } from 'vitest';
import { pollGuestRoom } from './room-poll.ts';

const member = (id: string, generation = 0) => ({ id, name: id, generation });
const signal = (seq: number) => ({ sender: 'anna', generation: 1, seq, payload: { type: 'answer', sdp: '' } });

/** Answers with these pages in turn, and after them with an empty room. Nothing stands for a lost request. */
function poll(...pages: readonly (object | undefined)[]) {
  vi.useFakeTimers();
  const asked: unknown[] = [];
  const fetch: typeof globalThis.fetch = async (_, request) => {
    const { cursor, after } = JSON.parse(String(request?.body));
    const page = asked.length < pages.length ? pages[asked.length] : {};
    asked.push([cursor, after]);
    if (!page) throw new TypeError('Failed to fetch');
    return Response.json({ guests: [], signals: [], next: null, moreSignals: false, ...page });
  };
  const listener = { signal: vi.fn(), listed: vi.fn(), failed: vi.fn() };
  const stop = pollGuestRoom(fetch, 'room', listener);
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(stop);
  return { asked, stop, ...listener };
}

test('one cycle reads all pages of guests and of signals, and the next goes on where it ended', async () => {
  const { asked, listed, ...heard } = poll(
    { guests: [member('anna'), member('ben')], signals: [signal(4)], next: '2' },
    { guests: [member('cleo'), member('anna', 1)], signals: [signal(5)], moreSignals: true },
    { signals: [signal(9)] },
  );
  await vi.advanceTimersByTimeAsync(2000);
  expect(asked).toEqual([
    [0, null],
    [4, '2'],
    [5, ''],
    [9, null],
  ]);
  expect(listed.mock.calls[0]).toEqual([[member('anna', 1), member('ben'), member('cleo')]]);
  expect(heard.signal.mock.calls.flat()).toEqual([4, 5, 9].map(signal));
});

test('failures count in a row, and a room that was left reports nothing more', async () => {
  const { failed, listed, stop } = poll(undefined, undefined, {}, undefined);
  await vi.advanceTimersByTimeAsync(6000);
  expect(failed.mock.calls.map(([, times]) => times)).toEqual([1, 2, 1]);
  vi.advanceTimersByTime(2000);
  stop();
  await vi.advanceTimersByTimeAsync(4000);
  expect(listed).toHaveBeenCalledOnce();
});
