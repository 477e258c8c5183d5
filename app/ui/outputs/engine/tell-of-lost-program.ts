import { troubles } from '../../shell/engine/troubles.ts';
import type { Engines } from '../../shell/engines.ts';
import { outputWindows } from './output-windows.ts';

const words = {
  display: 'Program’s display is gone',
  window: 'No display shows Program: its window was closed',
};

/** At the desk nobody sees the projector. Ends with the returned function. */
export function tellOfLostProgram(engines: Engines): () => void {
  const { programLost } = engines.get(outputWindows);
  return programLost.subscribe(() => {
    const loss = programLost.get();
    const place = { workspace: 'live' } as const;
    engines.get(troubles).tell('projector', loss ? [{ sentence: words[loss], tone: 'error', place }] : []);
  });
}
