/*
 * Draws a show's fixtures as lamps, in the colour and strength a look gives them. The look is
 * first completed against the show, then read fixture by fixture through the fixture's id.
 */
import { useMemo } from 'react';
import { completeLook } from '../../../../shared/lighting/looks.ts';
import type { LightingLook, LightingShow } from '../../../../shared/lighting/show.ts';
import { nameRoom } from '../../model/name-room.ts';
import css from './rehearsal.module.css';

export function RehearsalStage({ show, look }: { readonly show: LightingShow; readonly look: LightingLook }) {
  const resolved = completeLook(show, look);
  // Holds one entry for each fixture in the same order, so the index in the list below finds its
  // room.
  const rooms = useMemo(() => show.fixtures.map((fixture) => nameRoom(fixture, show.fixtures)), [show.fixtures]);
  return (
    <figure aria-label="Lighting rehearsal stage" className={css.stage}>
      {show.fixtures.length === 0 && <p className={css.nothing}>No fixtures patched</p>}
      {show.fixtures.map(({ id, name, x, y }, index) => {
        // A channel left out counts as full. Intensity 0.5 with red 1, green 0.5 and blue 0 gives
        // rgb(128 64 0) and the label 50%.
        const { intensity = 1, red = 1, green = 1, blue = 1 } = resolved[id] ?? {};
        const color = [red, green, blue].map((part) => Math.round(part * intensity * 255));
        // An x of 0 stands at 8% and 1 at 92%; y runs from 15% to 72%. The width uses the same
        // factor of 84, which keeps it in step with x.
        return (
          <div
            key={id}
            title={name}
            className={css.lamp}
            style={{ left: `${8 + x * 84}%`, top: `${15 + y * 57}%`, width: `${(rooms[index] ?? 0) * 84}%` }}
          >
            <i style={{ color: `rgb(${color.join(' ')})` }} />
            <span>{name}</span>
            <span>{Math.round(intensity * 100)}%</span>
          </div>
        );
      })}
      <figcaption>Approximate simulation · Physical output off</figcaption>
    </figure>
  );
}
