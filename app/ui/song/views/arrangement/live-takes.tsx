/*
 * Shows the takes of a running recording as lanes below a track's clips, growing with the playback
 * position. The count of takes also sizes the rows of armed tracks.
 */
import type { Studio } from '../../engine/studio.ts';
import { passAt } from '../../model/transport.ts';
import { useOfStudio, useSong, useView } from '../use-studio.ts';
import css from './arrangement.module.css';
import { placeInLane } from './clip-box.tsx';

function liveLanesOf({ engine, recording }: Studio): number {
  // Without a run this is `undefined`, which gives 0 just as a master mix does.
  if (recording.run.get()?.masterMix !== false) return 0;
  // Each loop pass begins a take: pass 0 gives 1, pass 2 gives 3. A negative pass counts as the
  // first.
  return engine.song.loop ? Math.max(0, passAt(engine.song, engine.absolute())) + 1 : 1;
}

/** How many takes the running recording has begun on each armed track. */
export const useLiveLanes = (): number => useOfStudio(liveLanesOf);

export function LiveTakes({ firstLane }: { readonly firstLane: number }) {
  const count = useLiveLanes();
  const origin = useOfStudio(({ recording }) => recording.run.get()?.captureOrigin ?? 0);
  const position = useOfStudio(({ engine }) => (count > 0 ? engine.position : 0));
  const [zoom, loopEnd] = [useView('zoom'), useSong('loopEnd')];
  // Finished takes reach to the loop's end, the last one to the position.
  return Array.from({ length: count }, (_, pass) => pass + 1).map((take) => (
    <span
      key={take}
      className={css.liveTake}
      style={placeInLane(origin, (take === count ? position : loopEnd) - origin, firstLane + take - 1, zoom)}
    >
      {take === count ? '●' : '✓'} Take {take}
    </span>
  ));
}
