import { ChevronRight } from 'lucide-react';
import type { ComponentPropsWithRef, MouseEvent, ReactNode } from 'react';
import css from './disclosure.module.css';
import { Icon } from './icon.tsx';
import { names } from './names.ts';

type DisclosureProps = Omit<ComponentPropsWithRef<'details'>, 'className' | 'title'> & {
  readonly title: ReactNode;
  /** What is set inside, so that nobody opens it to look. */
  readonly state?: ReactNode;
  /** In a heading: open, it lies over what stands below, and takes no height from it. */
  readonly floats?: boolean;
};

/** At the foot of a panel it would open below the edge. */
function bringIntoSight({ currentTarget: heading }: MouseEvent): void {
  requestAnimationFrame(() => heading.parentElement?.scrollIntoView({ block: 'nearest' }));
}

/** A drawer for what is set once a service. */
export function Disclosure({ title, state, floats, children, ...rest }: DisclosureProps) {
  return (
    <details {...rest} className={names(css.disclosure, floats && css.floats)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a summary is the drawer's button */}
      <summary className={css.heading} onClick={bringIntoSight}>
        <Icon of={ChevronRight} />
        {title}
        <span className={css.state}>{state}</span>
      </summary>
      <div className={css.body}>{children}</div>
    </details>
  );
}
