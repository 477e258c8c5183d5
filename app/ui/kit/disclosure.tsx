import { ChevronRight } from 'lucide-react';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import css from './disclosure.module.css';
import { Icon } from './icon.tsx';

type DisclosureProps = Omit<ComponentPropsWithRef<'details'>, 'className' | 'title'> & {
  readonly title: ReactNode;
  /** What is set inside, so that nobody opens it to look. */
  readonly state?: ReactNode;
};

/** A drawer for what is set once a service. */
export function Disclosure({ title, state, children, ...rest }: DisclosureProps) {
  return (
    <details {...rest} className={css.disclosure}>
      <summary className={css.heading}>
        <Icon of={ChevronRight} />
        {title}
        <span className={css.state}>{state}</span>
      </summary>
      <div className={css.body}>{children}</div>
    </details>
  );
}
