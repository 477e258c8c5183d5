import type { ComponentPropsWithRef } from 'react';
import { clamp } from '../../shared/clamp.ts';
import { names } from './names.ts';
import css from './plot.module.css';

/** A line of the grid: from 0 at the left or the top, to 1. */
type Mark = { readonly at: number; readonly label?: string };

type PlotProps = Omit<ComponentPropsWithRef<'div'>, 'className'> & {
  /** The line's heights, evenly from left to right: 0 at the top, 1 at the bottom. */
  readonly line: readonly number[];
  readonly columns?: readonly Mark[];
  readonly rows?: readonly Mark[];
  /** A dashed line to compare with: its heights at both ends. */
  readonly reference?: readonly [left: number, right: number];
  /** The height up or down to which the line is filled. */
  readonly floor?: number;
  /** For a line that runs along the bottom, where the words would be in its way. */
  readonly labelsBelow?: boolean;
};

const percent = (share: number): string => `${share * 100}%`;

/** One bright line on a dark ground, in the colour `--tint`. It takes any size, and its children lie on it. */
export function Plot({
  line,
  columns = [],
  rows = [],
  reference,
  floor = 1,
  labelsBelow,
  children,
  ...rest
}: PlotProps) {
  const points = line.map((down, index) => `${(index / (line.length - 1)).toFixed(4)},${clamp(down, 0, 1).toFixed(4)}`);
  const grid = [...columns.map(({ at }) => `M${at},0V1`), ...rows.map(({ at }) => `M0,${at}H1`)];
  return (
    <div {...rest} className={names(css.plot, labelsBelow && css.labelsBelow)}>
      <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden="true">
        <path d={grid.join('')} className={css.grid} />
        {reference && <path d={`M0,${reference[0]}L1,${reference[1]}`} className={css.reference} />}
        <polygon points={`0,${floor} ${points.join(' ')} 1,${floor}`} className={css.area} />
        <polyline points={points.join(' ')} className={css.line} />
      </svg>
      {columns.map(({ at, label }) => (
        <span
          key={at}
          className={css.column}
          style={{ left: percent(at), translate: at === 0 ? 0 : at === 1 ? '-100%' : '-50%' }}
        >
          {label}
        </span>
      ))}
      {rows.map(({ at, label }) => (
        <span key={at} className={css.row} style={{ top: percent(at) }}>
          {label}
        </span>
      ))}
      {children}
    </div>
  );
}
