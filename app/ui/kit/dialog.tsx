import { Dialog as Behaviour } from '@base-ui/react/dialog';
import type { ReactNode, RefObject } from 'react';
import css from './dialog.module.css';
import { useOwnBody } from './own-document.ts';

type DialogProps = {
  readonly open: boolean;
  /** Escape and a press beside the dialog ask for it. */
  readonly onClose: () => void;
  readonly title: ReactNode;
  /** Buttons, the main one last. */
  readonly actions?: ReactNode;
  /** Pixels; 440 when absent. */
  readonly width?: number;
  /** What has the focus when it opens; its first control when absent. */
  readonly initialFocus?: RefObject<HTMLElement | null>;
  readonly children?: ReactNode;
};

/** A modal question or form. It opens in the window that holds the place where it is written. */
export function Dialog({ open, onClose, title, actions, width, initialFocus, children }: DialogProps) {
  const [body, anchor] = useOwnBody();
  return (
    <>
      <span ref={anchor} hidden />
      <Behaviour.Root open={open && body !== undefined} onOpenChange={(next) => next || onClose()}>
        <Behaviour.Portal container={body}>
          <Behaviour.Backdrop className={css.shade} />
          <Behaviour.Popup aria-modal className={css.dialog} style={{ width }} initialFocus={initialFocus}>
            <Behaviour.Title className={css.title}>{title}</Behaviour.Title>
            <div className={css.body}>{children}</div>
            {actions && <div className={css.actions}>{actions}</div>}
          </Behaviour.Popup>
        </Behaviour.Portal>
      </Behaviour.Root>
    </>
  );
}
