import { Dialog as Behaviour } from '@base-ui/react/dialog';
import { X } from 'lucide-react';
import type { ReactNode, RefObject } from 'react';
import { Button } from './button.tsx';
import css from './dialog.module.css';
import { giveKeysBack } from './give-keys-back.ts';
import { Icon } from './icon.tsx';
import { names } from './names.ts';
import { useOwnBody } from './own-document.ts';

type DialogProps = {
  readonly open: boolean;
  /** Escape and a press beside the dialog ask for it. */
  readonly onClose: () => void;
  readonly title: ReactNode;
  /** A small heading above the title. */
  readonly overline?: string;
  /** Its name, where the title is none. */
  readonly label?: string;
  /** For a dialog that asks nothing: the name of a cross in its corner. */
  readonly closeLabel?: string;
  /** Buttons, the main one last. */
  readonly actions?: ReactNode;
  /** Pixels; 440 when absent. */
  readonly width?: number;
  /** What has the focus when it opens; its first control when absent. */
  readonly initialFocus?: RefObject<HTMLElement | null>;
  /** It asks nothing, and the service goes on around it: it stands below the monitors, and only its cross or Escape closes it. */
  readonly modeless?: boolean;
  readonly children?: ReactNode;
};

/** A question or form, modal unless it says otherwise. It opens in the window that holds the place where it is written. */
export function Dialog(props: DialogProps) {
  const { open, onClose, title, overline, label, closeLabel, actions, width, initialFocus, modeless, children } = props;
  const Title = label ? 'h2' : Behaviour.Title;
  const [body, anchor] = useOwnBody();
  return (
    <>
      <span ref={anchor} hidden />
      <Behaviour.Root
        open={open && body !== undefined}
        onOpenChange={(next) => next || onClose()}
        modal={!modeless}
        disablePointerDismissal={modeless}
      >
        <Behaviour.Portal container={body}>
          {!modeless && <Behaviour.Backdrop className={css.shade} />}
          <Behaviour.Popup
            aria-modal={!modeless || undefined}
            aria-label={label}
            className={names(css.dialog, modeless && css.modeless)}
            style={{ width }}
            initialFocus={initialFocus}
          >
            {overline && <p className={css.overline}>{overline}</p>}
            <Title className={css.title}>{title}</Title>
            <div ref={modeless ? giveKeysBack : undefined} className={css.body}>
              {children}
            </div>
            {actions && <div className={css.actions}>{actions}</div>}
            {closeLabel && (
              <span className={css.close}>
                <Button icon tone="quiet" aria-label={closeLabel} onClick={onClose}>
                  <Icon of={X} />
                </Button>
              </span>
            )}
          </Behaviour.Popup>
        </Behaviour.Portal>
      </Behaviour.Root>
    </>
  );
}
