/*
 * Wraps one control and shows a short text beside it, with a key if there is one. The popup goes
 * through a portal into the body that `useOwnBody` gives, while the ref from the same hook sits on
 * the control.
 */
import { Tooltip as Behaviour } from '@base-ui/react/tooltip';
import type { ReactElement, ReactNode } from 'react';
import { useOwnBody } from './own-document.ts';
import css from './tooltip.module.css';

type TooltipProps = {
  readonly text: ReactNode;
  /** The key that does the same. */
  readonly keys?: string;
  /** The control that it explains. */
  readonly children: ReactElement;
};

/** Tells what a short label means. */
export function Tooltip({ text, keys, children }: TooltipProps) {
  // `children` has to accept a ref and props, because it is rendered as the trigger itself.
  const [body, anchor] = useOwnBody();
  return (
    <Behaviour.Root>
      <Behaviour.Trigger ref={anchor} render={children} />
      <Behaviour.Portal container={body}>
        <Behaviour.Positioner className={css.place} sideOffset={6}>
          <Behaviour.Popup className={css.tooltip}>
            {text}
            {keys && <span className={css.keys}>{keys}</span>}
          </Behaviour.Popup>
        </Behaviour.Positioner>
      </Behaviour.Portal>
    </Behaviour.Root>
  );
}
