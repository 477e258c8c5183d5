/*
 * Draws a lying meter and a number in dBFS for the left and right channels, over one shared scale.
 * The meters are given the signal itself, while each reading subscribes on its own, so the panel
 * around them needs no render for a new level.
 */
import { Fragment } from 'react';
import { clamp } from '../../../../shared/clamp.ts';
import { Meter } from '../../../kit/index.ts';
import type { StereoLevels } from '../../../mixer/engine/levels.ts';
import type { Signal } from '../../../shell/signal.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import css from './stereo-level-meters.module.css';

const sides = [
  ['left', 'L'],
  ['right', 'R'],
] as const;
/**
 * Placed on a scale from -60 to 0: -60 sits at 0%, -12 at (48 / 60) * 100 = 80%, and 0 at 100%.
 */
const marks = [-60, -48, -36, -24, -12, -6, 0];
const SILENT = -70;

type MetersProps = { readonly label: string; readonly levels: Pick<Signal<StereoLevels>, 'get' | 'subscribe'> };

export function StereoLevelMeters({ label, levels }: MetersProps) {
  return (
    <section aria-label={label} className={css.meters}>
      {sides.map(([side, letter]) => (
        <Fragment key={side}>
          {letter}
          <Meter lying aria-label={`${label} ${letter}`} source={levels} level={(both) => both[side]} />
          <Reading levels={levels} side={side} />
        </Fragment>
      ))}
      <div aria-hidden className={css.scale}>
        {marks.map((db) => (
          <span key={db} data-db={db} style={{ left: `${((db + 60) / 60) * 100}%` }}>
            {db}
          </span>
        ))}
      </div>
    </section>
  );
}

function Reading({ levels, side }: Pick<MetersProps, 'levels'> & { readonly side: keyof StereoLevels }) {
  // Levels at or below -70 end up exactly at the floor and read "-inf"; those above 0 read "0.0".
  // Above -1 the reading is marked as clipping, and otherwise undefined leaves the attribute out.
  const db = clamp(useSignal(levels)[side], SILENT, 0);
  return (
    <span className={css.reading} data-clipping={db > -1 || undefined}>
      {db > SILENT ? db.toFixed(1) : '-inf'} dBFS
    </span>
  );
}
