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
  /** A button that solves it or puts it away. */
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

type BadgeProps = { readonly tone?: 'live' | 'ready' | 'warn' | 'plain'; readonly children: ReactNode };

export function Badge({ tone = 'plain', children }: BadgeProps) {
  return <span className={names(css.badge, tone !== 'plain' && css[tone])}>{children}</span>;
}

/** For work of 100 ms to a second. Its words say what is being done. */
export function Spinner({ children }: { readonly children: ReactNode }) {
  return (
    <span role="status" className={css.spinner}>
      <span className={css.turning} />
      {children}
    </span>
  );
}

type ProgressProps = {
  /** What is being done. */
  readonly label: string;
  /** From 0 to 1. */
  readonly value: number;
};

/** For work over a second. */
export function Progress({ label, value }: ProgressProps) {
  return (
    <div className={css.progress}>
      <span>
        {label}
        <span>{Math.floor(value * 100)}%</span>
      </span>
      <progress aria-label={label} value={value} />
    </div>
  );
}

type EmptyStateProps = {
  /** What isn't there. */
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
