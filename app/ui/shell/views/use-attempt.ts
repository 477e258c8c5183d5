import { useState } from 'react';
import { sentenceOf } from '../engine/sentence-of.ts';

/** Runs what a control asks for. Why it failed stands in `problem` until the next one succeeds. */
export function useAttempt(fallback: string) {
  const [problem, setProblem] = useState('');
  const [busy, setBusy] = useState(false);

  async function attempt(work: () => unknown): Promise<void> {
    if (busy) return;
    try {
      const pending = work();
      if (pending instanceof Promise) {
        setBusy(true);
        await pending;
      }
      setProblem('');
    } catch (failure) {
      setProblem(sentenceOf(failure, fallback));
    }
    setBusy(false);
  }
  return { attempt, problem, busy };
}
