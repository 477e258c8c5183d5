/*
 * Polls a strip's audio graph on a timer and draws the input and output levels, the largest gain
 * reduction and the spectrum. The graph is looked up again on every tick, and the tap is opened,
 * replaced or closed to follow it. Each reading goes into state, from which the bars and the plot
 * are drawn.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Plot } from '../../kit/index.ts';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import { type InsertLevels, InsertTap, METER_FLOOR, TAP_MS } from '../engine/insert-tap.ts';
import css from './insert-meters.module.css';

const nothingYet: InsertLevels = { input: METER_FLOOR, output: METER_FLOOR, reduction: 0, spectrum: [] };

type InsertMetersProps = {
  readonly rack: BuiltinRack;
  readonly stripId: string;
  /** dB: the most that the strip's own processors turn down. */
  readonly coreReduction?: () => number;
};

/** What goes into the strip's whole chain, what comes out, and the most that anything on the strip turns down. */
export function InsertMeters({ rack, stripId, coreReduction = () => 0 }: InsertMetersProps) {
  const [levels, setLevels] = useState(nothingYet);
  const [isAttached, setAttached] = useState(rack.graphOf(stripId) !== undefined);

  // Lets the timer call the latest `coreReduction` without listing it as a dependency. The default
  // is a new function on each render, so as a dependency it would restart the timer and the tap
  // after every reading.
  const readCore = useEffectEvent(coreReduction);

  useEffect(() => {
    let tap: InsertTap | undefined;
    const timer = setInterval(() => {
      const graph = rack.graphOf(stripId);
      // With neither graph nor tap both sides are undefined and nothing happens. When a graph goes
      // away, the old tap is closed and `tap` becomes undefined too.
      if (graph !== tap?.graph) {
        tap?.close();
        tap = graph && new InsertTap(graph);
      }
      setAttached(tap !== undefined);
      if (!tap) return;
      const read = tap.read();
      // The larger value wins and the two are not added: 3 dB from the inserts and 5 dB from the
      // strip's own processors show as 5 dB.
      setLevels({ ...read, reduction: Math.max(read.reduction, readCore()) });
    }, TAP_MS);
    return () => {
      clearInterval(timer);
      tap?.close();
    };
  }, [rack, stripId]);

  return (
    <section aria-label="Insert meters" className={css.meters}>
      <div className={css.levels}>
        <Level name="IN" decibels={levels.input} share={1 + levels.input / 60} />
        <Level name="OUT" decibels={levels.output} share={1 + levels.output / 60} />
        <Level name="MAX GR" decibels={-levels.reduction} share={levels.reduction / 24} isReduction />
      </div>
      <Plot line={levels.spectrum.map((decibels) => decibels / METER_FLOOR)}>
        <span className={css.caption}>
          Live insert rack · post spectrum · {isAttached ? 'signal metering' : 'start mixer for metering'}
        </span>
      </Plot>
    </section>
  );
}

type LevelProps = {
  readonly name: string;
  readonly decibels: number;
  /**
   * The filled part of the bar, from 0 to 1. A level of -30 dB gives 1 - 30/60 = 0.5, and a
   * reduction of 6 dB gives 6/24 = 0.25.
   */
  readonly share: number;
  readonly isReduction?: boolean;
};

/**
 * A signal bar is clipped from the right and so grows from the left, while a reduction bar grows
 * from the right: a share of 0.25 clips its left 75%. Rounding before `|| 0` makes -0.04 read as
 * 0.0 and not -0.0. `|| undefined` leaves the clipping attribute out altogether when it does not
 * apply.
 */
function Level({ name, decibels, share, isReduction }: LevelProps) {
  return (
    <p className={css.level} data-clipping={(!isReduction && decibels > -0.1) || undefined}>
      <span>{name} </span>
      <span className={css.bar}>
        <span
          className={isReduction ? css.reduction : css.signal}
          style={{
            clipPath: isReduction ? `inset(0 0 0 ${100 - 100 * share}%)` : `inset(0 ${100 - 100 * share}% 0 0)`,
          }}
        />
      </span>
      <span className={css.reading}>{(Math.round(decibels * 10) / 10 || 0).toFixed(1)} dB</span>
    </p>
  );
}
