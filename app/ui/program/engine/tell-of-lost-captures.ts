import { troubles } from '../../shell/engine/troubles.ts';
import type { Engines } from '../../shell/engines.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { CaptureStreamRegistry } from '../../video/engine/screen-captures.ts';

/** What was shared ended by itself: at the desk nobody would notice. */
export function tellOfLostCaptures({ captures }: CaptureStreamRegistry, engines: Engines): () => void {
  const { tell } = engines.get(troubles);
  const look = (): void => {
    const lost = [...captures.get().values()].flatMap(({ lost = [] }) => lost);
    const sentences = lost.map((name) => `${name} was closed, or is no longer shared: choose another source`);
    tell(
      'screen-captures',
      sentences.map((sentence): Trouble => ({ sentence, tone: 'error' })),
    );
  };
  look();
  return captures.subscribe(look);
}
