import type { ComponentPropsWithRef, ReactNode } from 'react';
import css from './fader.module.css';
import { meterMarks } from './meter.tsx';

type FaderProps = Omit<ComponentPropsWithRef<'input'>, 'className' | 'type' | 'min' | 'onChange' | 'children'> & {
  readonly 'aria-label': string;
  /** From 0, at the bottom. */
  readonly value: number;
  readonly max: number;
  /** The value in the operator's words. */
  readonly reading: string;
  /** What stands beside its travel, and at which value. */
  readonly scale: readonly (readonly [words: string, at: number])[];
  readonly onValue: (value: number) => void;
  /** Its meter, which has a scale of its own: a level isn't a fader's place. */
  readonly children?: ReactNode;
};

/** An upright slider that takes the height that is left. The line on its cap has the colour `--tint` of what is around it. */
export function Fader({ reading, scale, onValue, children, ...input }: FaderProps) {
  return (
    <div className={css.fader}>
      <div className={css.scale} aria-hidden>
        {scale.map(([words, at]) => (
          <span key={words} style={{ bottom: `${(100 * at) / input.max}%` }}>
            {words}
          </span>
        ))}
      </div>
      <input
        step={0.01}
        {...input}
        type="range"
        min={0}
        aria-orientation="vertical"
        aria-valuetext={reading}
        className={css.travel}
        onChange={({ target }) => onValue(target.valueAsNumber)}
      />
      {children && (
        <div className={css.meter}>
          {children}
          <div className={css.marks} aria-hidden>
            {meterMarks.map(([decibels, down]) => (
              <span key={decibels} style={{ top: `${100 * down}%` }}>
                {decibels}
              </span>
            ))}
          </div>
        </div>
      )}
      <span className={css.reading} aria-hidden>
        {reading}
      </span>
    </div>
  );
}
