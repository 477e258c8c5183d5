import type { ReactNode } from 'react';
import { Button } from '../../../kit/button.tsx';
import css from './parts.module.css';

type SheetProps = {
  /** Stays above what scrolls. */
  readonly head?: ReactNode;
  /** Stays below it, under the thumb. */
  readonly foot?: ReactNode;
  readonly children: ReactNode;
};

/** What a tab shows. Sideways, head and foot stand beside the list. */
export function Sheet({ head, foot, children }: SheetProps) {
  return (
    <div className={css.sheet} data-plain={!head && !foot}>
      {head && <div className={css.head}>{head}</div>}
      <div className={css.list}>{children}</div>
      {foot && <div className={css.foot}>{foot}</div>}
    </div>
  );
}

/** Controls of equal width in one line. */
export const Keys = ({ children }: { readonly children: ReactNode }) => <div className={css.keys}>{children}</div>;

/** One control that takes the room, with square buttons after it. */
export const Strip = ({ children }: { readonly children: ReactNode }) => <div className={css.strip}>{children}</div>;

export const Hint = ({ children }: { readonly children: ReactNode }) => <p className={css.hint}>{children}</p>;

type CardProps = { readonly title: string; readonly sign?: ReactNode; readonly children: ReactNode };

export function Card({ title, sign, children }: CardProps) {
  return (
    <section aria-label={title} className={css.card}>
      <header>
        <h2>{title}</h2>
        {sign}
      </header>
      {children}
    </section>
  );
}

type SectionsProps<Name extends string> = {
  readonly names: readonly Name[];
  readonly value: Name;
  readonly onValue: (name: Name) => void;
};

/** Chooses what the phone shows. The computer hears nothing of it. */
export function Sections<Name extends string>({ names, value, onValue }: SectionsProps<Name>) {
  return (
    <div className={css.sections}>
      {names.map((name) => (
        <Button key={name} tone="quiet" pressed={name === value} onClick={() => onValue(name)}>
          {name}
        </Button>
      ))}
    </div>
  );
}
