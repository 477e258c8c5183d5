import { useCallback, useEffect, useState } from 'react';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Listing } from '../engine/strip-libraries.ts';
import { counted } from '../model/devices.ts';

/** The records of a library, absent until they are read, and what there is to say about those that can't be. */
export function useListing<T>(list: () => Promise<Listing<T>>, thing: string) {
  const [listed, setListed] = useState<{ readonly records?: readonly T[]; readonly trouble: string }>({ trouble: '' });
  const reload = useCallback(
    () =>
      list().then(
        ({ records, leftOut }) =>
          setListed({ records, trouble: leftOut > 0 ? `${counted(leftOut, `unreadable ${thing}`)} left out` : '' }),
        (problem) => setListed({ trouble: sentenceOf(problem, `Cannot open ${thing} library`) }),
      ),
    [list, thing],
  );
  useEffect(() => void reload(), [reload]);
  return { ...listed, reload };
}
