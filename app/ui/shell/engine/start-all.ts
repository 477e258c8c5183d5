import type { Area } from '../area.ts';

type Start = NonNullable<Area['start']>;

/** Several works of one area, undone in reverse. */
export const startAll =
  (...works: readonly Start[]): Start =>
  (shell, services, engines) => {
    const endings = works.map((start) => start(shell, services, engines));
    return () => {
      for (const end of endings.reverse()) end();
    };
  };
