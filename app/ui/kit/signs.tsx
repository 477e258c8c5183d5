import { CircleAlert, Info, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Icon } from './icon.tsx';
import { names } from './names.ts';
import css from './signs.module.css';

const noticeIcons = { info: Info, warn: TriangleAlert, error: CircleAlert };

type NoticeProps = {
  readonly tone?: 'info' | 'warn' | 'error';
  /** One sentence. */
  readonly children: ReactNode;
  /** A button that solves it. */
  readonly action?: ReactNode;
};

/** Stands where the trouble arose, until it is solved. */
export function Notice({ tone = 'info', children, action }: NoticeProps) {
  return (
    <div role={tone === 'error' ? 'alert' : 'status'} className={names(css.notice, tone !== 'info' && css[tone])}>
      <Icon of={noticeIcons[tone]} />
      <div>{children}</div>
      {action}
    </div>
  );
}

type BadgeProps = { readonly tone?: 'live' | 'ready' | 'plain'; readonly children: ReactNode };

export function Badge({ tone = 'plain', children }: BadgeProps) {
  return <span className={names(css.badge, tone !== 'plain' && css[tone])}>{children}</span>;
}

/** For work of 100 ms to a second. `label` says what is being done. */
export function Spinner({ label }: { readonly label: string }) {
  return <span role="status" aria-label={label} className={css.spinner} />;
}

type ProgressProps = { readonly label: string /** 0 to 1. */; readonly value: number };

/** For work over a second. */
export function Progress({ label, value }: ProgressProps) {
  return <progress aria-label={label} value={value} className={css.progress} />;
}

type EmptyStateProps = {
  readonly title: ReactNode;
  /** What to do next. */
  readonly children?: ReactNode;
  readonly action?: ReactNode;
};

export function EmptyState({ title, children, action }: EmptyStateProps) {
  return (
    <div className={css.empty}>
      <strong>{title}</strong>
      {children && <p>{children}</p>}
      {action}
    </div>
  );
}
