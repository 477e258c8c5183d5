import type { ReactNode } from 'react';
import css from './notice-strip.module.css';

type NoticeStripProps = {
  readonly label: string;
  readonly heading: string;
  readonly line: string;
  readonly failed: boolean;
  /** What can be done about it. */
  readonly children: ReactNode;
};

/** News from outside the service. One line below the page: it covers nothing that a hand may be going for. */
export function NoticeStrip({ label, heading, line, failed, children }: NoticeStripProps) {
  return (
    <section className={css.strip} aria-label={label} aria-live="polite">
      <strong>{heading}</strong>
      <p className={failed ? css.failed : css.line} title={line}>
        {line}
      </p>
      {children}
    </section>
  );
}
