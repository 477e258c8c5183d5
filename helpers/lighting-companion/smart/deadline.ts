/**
 * Gives the work a signal that aborts when the time is up, or with `wanted`. It fails at that moment, also where the
 * work itself would wait for ever.
 */
export async function withDeadline<T>(
  ms: number,
  wanted: AbortSignal,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  wanted.throwIfAborted();
  const deadline = new AbortController();
  const giveUp = () => deadline.abort();
  const timer = setTimeout(giveUp, ms);
  wanted.addEventListener('abort', giveUp);
  try {
    const { signal } = deadline;
    const over = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
    return await Promise.race([work(signal), over]);
  } finally {
    clearTimeout(timer);
    wanted.removeEventListener('abort', giveUp);
  }
}
