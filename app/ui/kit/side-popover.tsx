import { Popover as Behaviour } from '@base-ui/react/popover';
import { X } from 'lucide-react';
import { type ReactElement, type ReactNode, useState } from 'react';
import { Button } from './button.tsx';
import { giveKeysBack } from './give-keys-back.ts';
import { Icon } from './icon.tsx';
import { names } from './names.ts';
import css from './popover.module.css';

type SidePopoverProps = {
  /** The button that opens and closes it. */
  readonly button: ReactElement;
  readonly title: string;
  readonly hint: string;
  readonly closeLabel: string;
  /** Selects what it must not cover, around the button. It stands beside that, or under it where there is no room. */
  readonly beside: string;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly children: ReactNode;
};

/** Controls for what is being watched. It stays while the operator works elsewhere, until it is closed. */
export function SidePopover({
  button,
  title,
  hint,
  closeLabel,
  beside,
  open,
  onOpenChange,
  children,
}: SidePopoverProps) {
  const [trigger, setTrigger] = useState<HTMLElement | null>(null);
  return (
    <Behaviour.Root
      open={open}
      onOpenChange={(opens, { reason }) => {
        if (reason !== 'outside-press' && reason !== 'focus-out') onOpenChange(opens);
      }}
    >
      <Behaviour.Trigger ref={setTrigger} render={button} />
      <Behaviour.Portal container={trigger?.ownerDocument.body}>
        <Behaviour.Positioner
          className={css.place}
          anchor={trigger?.closest(beside)}
          side="left"
          align="start"
          sideOffset={6}
        >
          <Behaviour.Popup className={names(css.popover, css.side)}>
            <header>
              <Behaviour.Title className={css.heading}>{title}</Behaviour.Title>
              <Behaviour.Close render={<Button tone="quiet" icon aria-label={closeLabel} />}>
                <Icon of={X} />
              </Behaviour.Close>
              <Behaviour.Description className={css.title}>{hint}</Behaviour.Description>
            </header>
            <div ref={giveKeysBack} className={css.scrolls}>
              {children}
            </div>
          </Behaviour.Popup>
        </Behaviour.Positioner>
      </Behaviour.Portal>
    </Behaviour.Root>
  );
}
