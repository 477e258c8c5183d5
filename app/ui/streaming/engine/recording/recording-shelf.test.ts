import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestShell } from '../../../testing/shell.ts';
import { RecordingShelf } from './recording-shelf.ts';
import type { StoredRecording } from './stored-recording.ts';

test('a recording waits for room while somebody can make it, and holds up no quit for ever', async () => {
  vi.useFakeTimers();
  const noise = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => {
    vi.useRealTimers();
    noise.mockRestore();
  });
  const recorded = () => Promise.reject(new DOMException('', 'QuotaExceededError'));
  const shelf = new RecordingShelf(openTestShell().shell, async (one) => one);
  let isLeaving = false;
  let outcome = 'waits';
  const put = shelf.put({ fileName: 'sermon.mp4', recorded } as unknown as StoredRecording, () => isLeaving);
  put.catch(() => {
    outcome = 'given up';
  });
  await vi.advanceTimersByTimeAsync(600_000);
  expect(outcome).toBe('waits');
  isLeaving = true;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(outcome).toBe('given up');
});
