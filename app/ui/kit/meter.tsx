import { type ComponentProps, useEffect, useEffectEvent, useRef } from 'react';
import { clamp } from '../../shared/clamp.ts';
import css from './meter.module.css';
import { names } from './names.ts';

/** dBFS at the foot of a meter. */
const FOOT = -60;
const SILENT = -70;

/** dB below full scale, and how far down an upright meter they lie, as its share. */
export const meterMarks = [0, 6, 12, 24, 40, 60].map((decibels) => [decibels, decibels / -FOOT] as const);

/** Something that ticks, such as a `Signal`. */
export type MeterSource<T> = { get(): T; subscribe(listener: () => void): () => void };

type Metered<T> = {
  readonly source: MeterSource<T>;
  /** The level in dBFS; nothing for silence. */
  readonly level: (value: T) => number | undefined;
};

/** Draws past React, and only when the level is another: a hundred meters tick twenty times a second. */
function useLevel<T, E>({ source, level }: Metered<T>, draw: (element: E, db: number) => void) {
  const element = useRef<E>(null);
  const read = useEffectEvent(() => Math.round((level(source.get()) ?? SILENT) * 10) / 10);
  const show = useEffectEvent((db: number) => element.current && draw(element.current, db));
  useEffect(() => {
    let shown: number | undefined;
    const follow = () => {
      const db = read();
      if (db !== shown) show(db);
      shown = db;
    };
    follow();
    return source.subscribe(follow);
  }, [source]);
  return element;
}

type MeterProps<T> = Metered<T> & {
  readonly 'aria-label': string;
  /** Fills from the left. Otherwise it stands upright, as high as its place. */
  readonly lying?: boolean;
};

/** Green, amber from -12 dB, red from -3. */
export function Meter<T>({ source, level, lying, ...rest }: MeterProps<T>) {
  const meter = useLevel<T, HTMLSpanElement>({ source, level }, (element, db) => {
    element.ariaValueNow = String(clamp(db, SILENT, 0));
    element.style.setProperty('--dark', String(clamp(db / FOOT, 0, 1)));
  });
  return (
    // biome-ignore lint/a11y/useSemanticElements: the browser's own has one colour at a time, and can't stand upright
    <span
      {...rest}
      ref={meter}
      role="meter"
      aria-valuemin={SILENT}
      aria-valuemax={0}
      aria-valuenow={SILENT}
      className={names(css.meter, lying && css.lying)}
    />
  );
}

type MeterReadingProps<T> = Metered<T> &
  Omit<ComponentProps<'span'>, 'children' | 'ref'> & {
    /** dBFS at and below which it reads as no sound at all. */
    readonly floor?: number;
  };

/** The same level as a number, to one decimal. */
export function MeterReading<T>({ source, level, floor = Number.NEGATIVE_INFINITY, ...rest }: MeterReadingProps<T>) {
  const reading = useLevel<T, HTMLSpanElement>({ source, level }, (element, db) => {
    element.textContent = db > floor ? db.toFixed(1) : '−∞';
  });
  return <span {...rest} ref={reading} className={css.reading} />;
}
