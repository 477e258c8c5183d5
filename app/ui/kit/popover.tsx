import { Popover as Behaviour } from '@base-ui/react/popover';
import type { ReactElement, ReactNode } from 'react';
import { useOwnBody } from './own-document.ts';
import css from './popover.module.css';

type PopoverProps = {
  /** The button that opens it. */
  readonly button: ReactElement;
  readonly title: string;
  readonly children: ReactNode;
};

/** A few controls or lines that stand over the panel while they are needed. */
export function Popover({ button, title, children }: PopoverProps) {
  const [body, anchor] = useOwnBody();
  return (
    <Behaviour.Root>
      <Behaviour.Trigger ref={anchor} render={button} />
      <Behaviour.Portal container={body}>
        <Behaviour.Positioner className={css.place} sideOffset={4} align="start">
          <Behaviour.Popup className={css.popover}>
            <Behaviour.Title className={css.title}>{title}</Behaviour.Title>
            {children}
          </Behaviour.Popup>
        </Behaviour.Positioner>
      </Behaviour.Portal>
    </Behaviour.Root>
  );
}
