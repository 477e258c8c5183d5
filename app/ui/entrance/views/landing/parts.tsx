import type { ReactNode } from 'react';
import { LandingStageImage } from '../../model/landing.ts';
import css from './parts.module.css';

type HeadingProps = {
  readonly eyebrow?: string;
  readonly lines: readonly [string, string];
  /** The sentence below it. */
  readonly children?: ReactNode;
};

/** How a section of the page begins. */
export function Heading({ eyebrow, lines: [first, second], children }: HeadingProps) {
  return (
    <header className={css.heading}>
      {eyebrow && <p className={css.eyebrow}>{eyebrow}</p>}
      <h2>
        {first} <span>{second}</span>
      </h2>
      {children && <p className={css.lead}>{children}</p>}
    </header>
  );
}

export function Tags({ of, mark }: { readonly of: readonly string[]; readonly mark?: string }) {
  return (
    <ul className={css.tags}>
      {of.map((tag) => (
        <li key={tag}>
          {mark && <span aria-hidden="true">{mark} </span>}
          {tag}
        </li>
      ))}
    </ul>
  );
}

export function StagePicture() {
  const { alt, ...picture } = LandingStageImage;
  return <img {...picture} alt={alt} className={css.stage} />;
}

type WaveformProps = { readonly bars: number; readonly heightOf: (bar: number) => number; readonly moving?: boolean };

export function Waveform({ bars, heightOf, moving }: WaveformProps) {
  return (
    <div className={css.waveform} data-moving={moving} aria-hidden="true">
      {[...Array(bars).keys()].map((bar) => (
        <i key={bar} style={{ height: heightOf(bar), animationDelay: `${-0.06 * bar}s` }} />
      ))}
    </div>
  );
}

/** "01" for the first. */
export const numberOf = (index: number): string => `0${index + 1}`;
