import { useEffect, useState } from 'react';
import { Refusal } from '../../../shared/refusal.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { askAdministration } from '../engine/ask-administration.ts';

/**
 * What the service answers, asked whenever the panel is shown. A failure keeps the last answer; a late one is dropped.
 * The panel tells how its own work went in the same `status`, so that an old failure doesn't stand over newer news.
 */
export function useAnswer<T>(path: string, otherwise: string) {
  const { fetch } = useServices();
  const status = useStatus();
  const [value, setValue] = useState<T>();
  const [turn, setTurn] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another turn asks again
  useEffect(() => {
    let isWanted = true;
    void status.attempt(async () => {
      const response = await askAdministration(fetch, path, otherwise);
      const answer: T = await response.json().catch(() => {
        throw new Refusal(otherwise);
      });
      if (isWanted) setValue(answer);
    }, otherwise);
    return () => {
      isWanted = false;
    };
  }, [fetch, path, otherwise, status, turn]);

  return { value, status, refresh: () => setTurn(turn + 1) };
}
