import { Endings } from '../../../shared/endings.ts';
import type { Area } from '../area.ts';

type Start = NonNullable<Area['start']>;

/** Several works of one area, undone in reverse. When one fails to start, those before it end too. */
export const startAll =
  (...works: readonly Start[]): Start =>
  (shell, services, engines) => {
    const endings = new Endings();
    try {
      for (const start of works) endings.add(start(shell, services, engines));
    } catch (problem) {
      endings.end();
      throw problem;
    }
    return endings.end;
  };
