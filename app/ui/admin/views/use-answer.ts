import { useEffect, useState } from 'react';
import { messageOf } from '../../../shared/refusal.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { askAdministration } from '../engine/ask-administration.ts';

type Answer<T> = { readonly value?: T; readonly error: string; readonly isLoading: boolean };

/** What the service answers, asked whenever the panel is shown. A failure keeps the last answer; a late one is dropped. */
export function useAnswer<T>(path: string, otherwise: string) {
  const { fetch } = useServices();
  const [answer, setAnswer] = useState<Answer<T>>({ error: '', isLoading: true });
  const [turn, setTurn] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another turn asks again
  useEffect(() => {
    let isWanted = true;
    const change = (part: Partial<Answer<T>>) => isWanted && setAnswer((before) => ({ ...before, ...part }));
    change({ error: '', isLoading: true });
    askAdministration(fetch, path, otherwise)
      .then((response) => response.json())
      .then(
        (value: T) => change({ value, isLoading: false }),
        (problem) =>
          change({
            error: problem instanceof SyntaxError ? otherwise : messageOf(problem, otherwise),
            isLoading: false,
          }),
      );
    return () => {
      isWanted = false;
    };
  }, [fetch, path, otherwise, turn]);

  return { ...answer, refresh: () => setTurn(turn + 1) };
}
