import { type ReactNode, useSyncExternalStore } from 'react';
import css from './signs.module.css';
import { Notice, Spinner } from './signs.tsx';

/** `working`: what is being done now. */
export type Word = { readonly text: string; readonly tone: 'news' | 'working' | 'failure' };

type StatusLineProps =
  | {
      /** Whatever holds a newest word: a `Status`. */
      readonly of: { readonly get: () => Word; readonly subscribe: (listener: () => void) => () => void };
    }
  | {
      /** A sentence that the view makes from what it shows. */
      readonly children: ReactNode;
      readonly tone?: Word['tone'];
    };

/** How it went, or how it stands. Everywhere a failure stands out in the same way. */
export function StatusLine(props: StatusLineProps) {
  return 'of' in props ? <Newest {...props} /> : <Line {...props} />;
}

function Newest({ of }: Extract<StatusLineProps, { of: unknown }>) {
  const { text, tone } = useSyncExternalStore(of.subscribe, of.get);
  return <Line tone={tone}>{text}</Line>;
}

function Line({ tone = 'news', children }: Exclude<StatusLineProps, { of: unknown }>) {
  if (tone === 'failure') return <Notice tone="error">{children}</Notice>;
  if (tone === 'working') return <Spinner>{children}</Spinner>;
  return (
    <p role="status" className={css.said}>
      {children}
    </p>
  );
}
